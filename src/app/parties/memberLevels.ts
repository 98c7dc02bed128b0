import { txt } from '#src/utils/txt.ts'

/** For the member levels 1 to 3. */
export const MemberLevelName = txt(['铜牌会员', '银牌会员', '金牌会员'])
