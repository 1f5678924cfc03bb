/**
 * What the service answers beside a command's message: 0 when it was done, else the one reason for
 * which the whole command was refused and nothing has changed. Results of single items use the same
 * codes.
 */
export const resultCodes = {
  done: 0,

  folderGone: 1019,
  fileGone: 1020,
  wrongIndependentPassword: 1913,
  searchNotReady: 10603,
  shareExpired: 20002,
  shareUsedUp: 20003,
  archivePassword: 22050,
  noSpaceLeft: 22081,
  noteGone: 24402,
  noSafebox: 25702,
  safeboxLocked: 25704,
  safeTokenEnded: 25707,
  sharingDisabled: 27660,
  accountRestricted: 28935,
  sharedItemsGone: 114200,
  shareReported: 114503,
  contentBlocked: 190049,
  accountBlocked: 190074,

  sessionEnded: 400001,
  unknownCommand: 400002,
  badRequest: 400003,
  serviceFault: 400004,
  notAvailableYet: 400005,
  notAllowed: 400006,
  wrongTicket: 400007,

  nameEmpty: 400101,
  nameTooLong: 400102,
  nameNotAllowed: 400103,
  folderNameTaken: 400104,
  fileNameTaken: 400105,
  tooDeep: 400106,
  folderIntoItself: 400107,
  topFolder: 400108,
  otherSpace: 400109,
  fileTooLarge: 400110,
  recycleItemGone: 400111,
  tooManyItems: 400112,

  pictureGroupGone: 400201,
  pictureGroupNameTaken: 400202,
  pictureGroupFixed: 400203,
  noPicture: 400204,

  independentPasswordSet: 400301,
  noIndependentPassword: 400302,
  tooManyTries: 400303,

  notInTeam: 400401,

  shareGone: 401701,
  wrongSharePassword: 401702,
  badSharePassword: 401703,
  shareSaveGone: 401704,
  badMailAddress: 401705,
  mailNotSent: 401706,
  notInGroup: 401751,
  notOwnGroupItem: 401752,
  tooManyGroups: 401753,
  invitationEnded: 401754,
  inboxGone: 401761,
  inboxClosed: 401762,
  inboxEnded: 401763,
  inboxBusy: 401764,

  archiveUnreadable: 401401,
  archiveExcessive: 401402,
  /** All was unpacked but links and entries whose path leads out of the folder. */
  archiveEntriesLeftOut: 401403,
  archiveTaskGone: 401404,
  archiveNamesLocked: 401405,
  pdfUnreadable: 401411,

  uploadGone: 400501,
  uploadIncomplete: 400502,
  /** What came is not what was announced. */
  uploadMismatch: -89004,
} as const;

const texts: Record<number, string> = {
  [resultCodes.folderGone]: '文件夹不存在或已被删除',
  [resultCodes.fileGone]: '文件不存在或已被删除',
  [resultCodes.wrongIndependentPassword]: '密码错误',
  [resultCodes.searchNotReady]: '搜索尚未准备好，请稍后再试',
  [resultCodes.shareExpired]: '分享链接已过期',
  [resultCodes.shareUsedUp]: '分享链接的访问次数已用完',
  [resultCodes.archivePassword]: '压缩包需要密码，或密码错误',
  [resultCodes.noSpaceLeft]: '空间不足',
  [resultCodes.noteGone]: '笔记不存在或已被删除',
  [resultCodes.noSafebox]: '尚未开通保险箱',
  [resultCodes.safeboxLocked]: '密码错误次数过多，保险箱今日已锁定',
  [resultCodes.safeTokenEnded]: '保险箱已锁定，请重新输入密码',
  [resultCodes.sharingDisabled]: '该账号的分享功能已被停用',
  [resultCodes.accountRestricted]: '空间已超出容量，账号功能受限',
  [resultCodes.sharedItemsGone]: '分享的内容已被删除',
  [resultCodes.shareReported]: '分享链接被举报，无法访问',
  [resultCodes.contentBlocked]: '该文件因违规无法使用',
  [resultCodes.accountBlocked]: '该账号已被停用',

  [resultCodes.sessionEnded]: '登录态已失效，请重新登录',
  [resultCodes.unknownCommand]: '服务不支持该操作',
  [resultCodes.badRequest]: '请求格式有误',
  [resultCodes.serviceFault]: '服务出现错误，请稍后再试',
  [resultCodes.notAvailableYet]: '该功能暂未开放',
  [resultCodes.notAllowed]: '没有权限执行该操作',
  [resultCodes.wrongTicket]: '登录信息无效，请重新登录',

  [resultCodes.nameEmpty]: '名称不能为空',
  [resultCodes.nameTooLong]: '名称过长',
  [resultCodes.nameNotAllowed]: '名称不能包含“/”或控制字符，也不能为“.”或“..”',
  [resultCodes.folderNameTaken]: '已存在同名文件夹',
  [resultCodes.fileNameTaken]: '已存在同名文件',
  [resultCodes.tooDeep]: '文件夹层级过深',
  [resultCodes.folderIntoItself]: '不能将文件夹移动或复制到自身或其子文件夹中',
  [resultCodes.topFolder]: '不能对根目录执行该操作',
  [resultCodes.otherSpace]: '不能在不同空间之间移动',
  [resultCodes.fileTooLarge]: '文件过大',
  [resultCodes.recycleItemGone]: '该内容已不在回收站中',
  [resultCodes.tooManyItems]: '文件和文件夹的数量超出上限',

  [resultCodes.pictureGroupGone]: '分组不存在或已被删除',
  [resultCodes.pictureGroupNameTaken]: '已存在同名分组',
  [resultCodes.pictureGroupFixed]: '默认分组不能修改或删除',
  [resultCodes.noPicture]: '该文件不是图片',

  [resultCodes.independentPasswordSet]: '已设置独立密码',
  [resultCodes.noIndependentPassword]: '尚未设置独立密码',
  [resultCodes.tooManyTries]: '密码错误次数过多，请稍后再试',

  [resultCodes.notInTeam]: '你不是该团队的成员',

  [resultCodes.shareGone]: '分享链接不存在或已被取消',
  [resultCodes.wrongSharePassword]: '访问密码错误',
  [resultCodes.badSharePassword]: '请输入6位数字或字母',
  [resultCodes.shareSaveGone]: '转存任务不存在或已结束',
  [resultCodes.badMailAddress]: '收件人邮箱地址不正确，请重新填写',
  [resultCodes.mailNotSent]: '邮件发送失败，请稍后再试',
  [resultCodes.notInGroup]: '共享组已解散，或你已不是其成员',
  [resultCodes.notOwnGroupItem]: '不能修改或删除其他成员添加的内容',
  [resultCodes.tooManyGroups]: '共享组的数量超出上限',
  [resultCodes.invitationEnded]: '邀请已失效',
  [resultCodes.inboxGone]: '收集链接不存在或已失效',
  [resultCodes.inboxClosed]: '文件收集已停止',
  [resultCodes.inboxEnded]: '文件收集已截止',
  [resultCodes.inboxBusy]: '上传的人太多，请稍后再试',

  [resultCodes.archiveUnreadable]: '压缩包已损坏或格式不受支持',
  [resultCodes.archiveExcessive]: '压缩包的内容过大或过多',
  [resultCodes.archiveEntriesLeftOut]: '链接和路径不安全的项目未被解压',
  [resultCodes.archiveTaskGone]: '解压任务不存在或已取消',
  [resultCodes.archiveNamesLocked]: '压缩包的文件列表已加密，解压后才能查看',
  [resultCodes.pdfUnreadable]: '无法读取文档中的文字',

  [resultCodes.uploadGone]: '上传已失效，请重新上传',
  [resultCodes.uploadIncomplete]: '文件尚未上传完整',
  [resultCodes.uploadMismatch]: '收到的内容与文件不符，本地文件可能已变更',
};

/** The text that a person reads for a code. */
export function resultText(code: number): string {
  return texts[code] ?? `操作失败（${code}）`;
}
