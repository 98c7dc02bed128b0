/** Name | size | unit | purchase price | retail price | pieces sold on a usual day */
const goodsByCategory: Record<string, string> = {
  米面粮油: `
东北长粒香米|5kg|袋|27.5|35.9|3
五常稻花香米|10kg|袋|72|96|1
高筋小麦粉|5kg|袋|19.8|26.5|2
手工挂面|1kg|包|6.2|8.9|4
一级大豆油|5L|桶|49|62.9|2
压榨花生油|5L|桶|108|138|1
黄小米|500g|袋|6.5|9.8|2
东北黄豆|500g|袋|4.6|7|1`,
  调味酱料: `
鲜味生抽|500ml|瓶|5.8|8.5|3
红烧老抽|500ml|瓶|6|8.9|2
九度米醋|450ml|瓶|3.4|5.5|2
料酒|500ml|瓶|3.6|5.9|2
加碘精盐|400g|袋|1.5|2.5|4
绵白糖|500g|袋|4.2|6.5|2
鸡精|200g|袋|7.2|10.8|2
香辣酱|280g|瓶|7.6|10.9|2
花椒粒|50g|袋|4.8|7.9|1`,
  酒水饮料: `
饮用纯净水|550ml×24|箱|17.5|24|4
饮用纯净水|550ml|瓶|0.8|2|9
柠檬茶|500ml|瓶|2.3|3.5|6
橙味汽水|1.25L|瓶|4.1|6.5|3
核桃乳|240ml×12|箱|38|52|1
罐装啤酒|500ml|罐|3.2|5|7
瓶装啤酒|500ml×12|箱|42|56|1
纯粮白酒|500ml|瓶|36|52|1
桂花米酒|750ml|瓶|15.5|23.8|1`,
  休闲零食: `
原味瓜子|260g|袋|6.9|10.5|4
香酥花生|200g|袋|5.2|8.5|3
海盐苏打饼干|400g|包|7.4|11.5|3
原切薯片|75g|袋|4.1|6.5|5
黑芝麻糊|480g|袋|13.2|19.9|1
夹心海苔|40g|罐|8.6|13.5|2
牛肉干|100g|袋|18.5|28|1
红枣干果|500g|袋|12.8|19.8|2`,
  乳品早餐: `
纯牛奶|250ml×16|箱|39|52|3
原味酸奶|180g|杯|3.1|5|6
高钙奶粉|700g|袋|45|62|1
燕麦片|1kg|袋|14.5|21.9|2
全麦吐司|400g|袋|6.8|10.5|3
鲜鸡蛋|30枚|盘|19.5|26|4`,
  纸品清洁: `
抽纸|3层×10包|提|16.5|23.9|4
卷纸|12卷|提|18.8|26.9|3
洗衣液|3kg|瓶|23.5|34.9|2
洗洁精|1.5kg|瓶|7.8|12.5|2
洁厕液|500ml|瓶|5.2|8.9|1
垃圾袋|45cm×100只|卷|6.1|9.9|3
百洁布|5片|包|3.2|5.9|2
消毒液|1.2L|瓶|9.5|15|1`,
  个人护理: `
薄荷牙膏|120g|支|6.2|10.5|2
软毛牙刷|2支|组|5.5|9.9|2
滋润洗发露|750ml|瓶|24.5|38|1
香皂|115g×3|组|8.1|12.9|2
抽绳棉柔巾|80抽|包|7.5|12.8|2
护手霜|50g|支|6.9|12|1`,
  厨房用品: `
保鲜膜|30cm×30m|卷|6.4|10.8|2
保鲜袋|中号100只|盒|5.1|8.8|2
竹筷|10双|把|6.8|12.8|1
不锈钢汤勺||把|7.5|13.8|1
玻璃密封罐|1L|个|9.2|15.8|1
燃气灶电池|1号2节|板|5.6|9|1
一次性纸杯|50只|包|3.9|6.8|2`,
}

export interface DemoGoods {
  category: string
  ProductName: string
  Spec: string
  unit: string
  cost: number
  retail: number
  demand: number
}

export const demoGoods: DemoGoods[] = Object.entries(goodsByCategory).flatMap(([category, rows]) => rows.trim().split('\n').map(row => {
  const [ProductName = '', Spec = '', unit = '', cost, retail, demand] = row.split('|')
  return { category, ProductName, Spec, unit, cost: Number(cost), retail: Number(retail), demand: Number(demand) }
}))

export const demoSuppliers = [
  { SupplierName: '田园粮油批发部', Linkman: '孙经理', Mobile: '13904510021', Address: '粮油市场3号厅12号', suppliedCategories: ['米面粮油'] },
  { SupplierName: '百味调味品商行', Linkman: '何老板', Mobile: '13904510034', Address: '粮油市场5号厅7号', suppliedCategories: ['调味酱料'] },
  { SupplierName: '清泉饮品配送中心', Linkman: '小邓', Mobile: '13904510047', Address: '城西物流园B区6栋', suppliedCategories: ['酒水饮料'] },
  { SupplierName: '乐享休闲食品批发', Linkman: '吴小姐', Mobile: '13904510058', Address: '南门副食城2楼216', suppliedCategories: ['休闲零食'] },
  { SupplierName: '牧野乳业经销处', Linkman: '马师傅', Mobile: '13904510063', Address: '冷链市场1区19号', suppliedCategories: ['乳品早餐'] },
  { SupplierName: '洁净日化批发', Linkman: '郑经理', Mobile: '13904510079', Address: '日化城A座102', suppliedCategories: ['纸品清洁', '个人护理'] },
  { SupplierName: '巧厨日用百货', Linkman: '冯姐', Mobile: '13904510085', Address: '小商品市场四街38号', suppliedCategories: ['厨房用品'] },
  { SupplierName: '诚信包装材料厂', Linkman: '高师傅', Mobile: '13904510092', Address: '工业园南路15号', suppliedCategories: [] },
]

/** Trade customers buy at wholesale prices and often pay later: name | contact | address | visits a week | labels */
const tradeCustomers = `
幸福里社区食堂|周主任|幸福里小区东门|3
老张小吃店|张师傅|建设路118号|3|送货
好再来家常菜|李姐|建设路202号|2
街角咖啡馆|小林|文化街6号|2
蓝天幼儿园|王园长|蓝天路1号|1|月结,送货
顺达汽修厂|陈厂长|环城北路77号|1|月结
悦来宾馆|前台小何|站前街15号|2
刘记早餐|刘大哥|菜市场南口|3|早餐店,月结`

const memberNames = '陈秀英 李建国 王桂兰 张伟 刘洋 赵敏 黄丽萍 周建华 吴晓燕 徐志强 孙玉梅 马晓东 朱婷 胡德胜 林淑芬 何俊杰 郭美玲'

export const demoCustomers = [
  ...tradeCustomers.trim().split('\n').map(row => {
    const [Name = '', Linkman = '', Address = '', visits, tags] = row.split('|')
    return { Name, Linkman, Address, visits: Number(visits), isTrade: true, tags: tags?.split(',') ?? [] }
  }),
  ...memberNames.split(' ').map((Name, index) => ({
    Name,
    Linkman: Name,
    Address: `幸福里小区${index % 9 + 1}栋${index % 3 + 1}单元${(index % 6 + 1) * 100 + index % 2 + 1}`,
    visits: index % 3 + 1,
    isTrade: false,
    tags: index % 5 ? [] : ['老街坊'],
  })),
]

/** Employees sign in with the mobile numbers that follow the owner's. */
export const demoStaff = [
  { UserName: '刘敏', RoleID: 1 },
  { UserName: '小杨', RoleID: 4 },
  { UserName: '阿强', RoleID: 3 },
  { UserName: '孙会计', RoleID: 2 },
]
