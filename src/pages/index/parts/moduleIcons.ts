import {
  IconAddressBook, IconArrowsExchange2, IconBuildingWarehouse, IconChartBar, IconChartPie, IconClipboardList, IconLayoutGridAdd,
  IconMessages, IconPackage, IconPackageExport, IconPackageImport, IconPuzzle, IconTag, IconTruck, IconUsers, IconWallet,
} from '@tabler/icons-vue'

export const moduleIcons = {
  1: IconPackage,
  2: IconUsers,
  3: IconClipboardList,
  4: IconChartBar,
  5: IconChartPie,
  7: IconTag,
  8: IconTruck,
  9: IconAddressBook,
  10: IconMessages,
  11: IconWallet,
  12: IconLayoutGridAdd,
  13: IconBuildingWarehouse,
  14: IconPackageImport,
  15: IconPackageExport,
  16: IconArrowsExchange2,
  17: IconPuzzle,
}
