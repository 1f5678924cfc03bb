/**
 * What the service answers beside a command's message: 0 when it was done, else the one reason for
 * which the whole command was refused and nothing has changed. Results of single items use the same
 * codes. Each has its line below: what a person reads, and the way on, where they can do something about it.
 * `boot/leads.ts` of the main window says how it gets there. What fills somebody else's space says whom to ask.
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
  /** The item is there, but no longer in the folder that the request names as its own. */
  movedAway: 400113,

  pictureGroupGone: 400201,
  pictureGroupNameTaken: 400202,
  pictureGroupFixed: 400203,
  noPicture: 400204,
  noTextRecognition: 400205,

  independentPasswordSet: 400301,
  noIndependentPassword: 400302,
  tooManyTries: 400303,
  wrongSafeboxPassword: 400311,
  wrongAnswers: 400312,
  wrongVerifyCode: 400313,
  verifyCodeTooSoon: 400314,

  notInTeam: 400401,
  noTeamMember: 400402,
  teamGroupGone: 400403,
  teamGroupNameTaken: 400404,
  teamFull: 400405,
  teamFolderFixed: 400406,
  teamPhoneUnproved: 400407,
  badPhoneNumber: 400408,
  tooManyTeams: 400409,
  teamLevelGone: 400410,

  shareGone: 401701,
  wrongSharePassword: 401702,
  badSharePassword: 401703,
  shareSaveGone: 401704,
  badMailAddress: 401705,
  mailNotSent: 401706,
  tooMuchSent: 401707,
  notInGroup: 401751,
  notOwnGroupItem: 401752,
  tooManyGroups: 401753,
  invitationEnded: 401754,
  /** A group takes its owner's space, and only the owner can free some. */
  ownerSpaceFull: 401755,
  ownerRestricted: 401756,
  /** A team has a space of its own: nobody's drive makes room there. */
  teamSpaceFull: 401757,
  inboxGone: 401761,
  inboxClosed: 401762,
  inboxEnded: 401763,
  inboxBusy: 401764,

  teamNoticeGone: 400411,
  teamWishDecided: 400412,

  archiveUnreadable: 401401,
  archiveExcessive: 401402,
  /** All was unpacked but links and entries whose path leads out of the folder. */
  archiveEntriesLeftOut: 401403,
  archiveTaskGone: 401404,
  archiveNamesLocked: 401405,
  pdfUnreadable: 401411,
  pdfExcessive: 401412,

  linkNotSupported: 401801,
  linkDead: 401802,
  hostNotPublic: 401803,
  torrentUnreadable: 401804,
  torrentPathUnsafe: 401805,
  torrentWithoutSource: 401806,
  noTorrentProgram: 401807,
  fetchTooLong: 401808,
  magnetUnreadable: 401809,
  /** Nobody can be asked who has it, now or later. */
  torrentWithoutTracker: 401810,

  noteChanged: 401901,

  uploadGone: 400501,
  uploadIncomplete: 400502,
  /** Another whole content has the same SHA-1. */
  contentTaken: 400503,
  /** The disk of the service's computer, whatever space the account has. */
  serviceDiskFull: 400504,
  /** What came is not what was announced. */
  uploadMismatch: -89004,
  pageUploadGone: -89012,
  pageSignInEnded: 190051,
} as const;

/** Each stands below with what a person reads. */
export type RefusalCode = Exclude<(typeof resultCodes)[keyof typeof resultCodes], 0>;

/** Where the user can do something about a refusal. Their window leads there. */
export type WayOn = 'recycleBin' | 'teamRecycleBin' | 'account' | 'safebox' | 'appeal';

const refusals: Record<RefusalCode, string | readonly [text: string, way: WayOn]> = {
  [resultCodes.folderGone]: '文件夹不存在或已被删除',
  [resultCodes.fileGone]: '文件不存在或已被删除',
  [resultCodes.wrongIndependentPassword]: '密码错误',
  [resultCodes.searchNotReady]: '搜索尚未准备好，请稍后再试',
  [resultCodes.shareExpired]: '分享链接已过期',
  [resultCodes.shareUsedUp]: '分享链接的访问次数已用完',
  [resultCodes.archivePassword]: '压缩包需要密码，或密码错误',
  [resultCodes.noSpaceLeft]: ['空间不足', 'recycleBin'],
  [resultCodes.noteGone]: '笔记不存在或已被删除',
  [resultCodes.noSafebox]: ['尚未开通保险箱', 'safebox'],
  [resultCodes.safeboxLocked]: '密码错误次数过多，保险箱今日已锁定',
  [resultCodes.safeTokenEnded]: ['内容在保险箱中，请先输入保险箱密码', 'safebox'],
  [resultCodes.sharingDisabled]: ['该账号的分享功能已被停用', 'appeal'],
  [resultCodes.accountRestricted]: ['空间已超出容量，账号功能受限', 'account'],
  [resultCodes.sharedItemsGone]: '分享的内容已被删除',
  [resultCodes.shareReported]: '分享链接被举报，无法访问',
  [resultCodes.contentBlocked]: ['该文件因违规无法使用', 'appeal'],
  [resultCodes.accountBlocked]: '该账号已被停用',

  [resultCodes.sessionEnded]: '登录态已失效，请重新登录',
  [resultCodes.unknownCommand]: '服务不支持该操作',
  [resultCodes.badRequest]: '请求格式有误',
  [resultCodes.serviceFault]: '服务出现错误，请稍后再试',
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
  [resultCodes.movedAway]: '该内容已被移到其他文件夹',
  [resultCodes.tooManyItems]: '文件和文件夹的数量超出上限',

  [resultCodes.pictureGroupGone]: '分组不存在或已被删除',
  [resultCodes.pictureGroupNameTaken]: '已存在同名分组',
  [resultCodes.pictureGroupFixed]: '默认分组不能修改或删除',
  [resultCodes.noTextRecognition]:
    '图片中的文字未被搜索：服务所在的电脑缺少 tesseract 或其中文语言包 chi_sim',
  [resultCodes.noPicture]: '该文件不是图片',

  [resultCodes.independentPasswordSet]: '已设置独立密码',
  [resultCodes.noIndependentPassword]: '尚未设置独立密码',
  [resultCodes.tooManyTries]: '密码错误次数过多，请稍后再试',
  [resultCodes.wrongSafeboxPassword]: ['保险箱密码已变更，请重新验证', 'safebox'],
  [resultCodes.wrongAnswers]: '安全问题的答案错误',
  [resultCodes.wrongVerifyCode]: '验证码错误或已失效',
  [resultCodes.verifyCodeTooSoon]: '验证码刚刚已发送，请一分钟后再试',

  [resultCodes.notInTeam]: '你不是该团队的成员',
  [resultCodes.noTeamMember]: '该用户不是团队的成员',
  [resultCodes.teamGroupGone]: '群组不存在或已被删除',
  [resultCodes.teamGroupNameTaken]: '已存在同名群组',
  [resultCodes.teamFull]: '团队人数超出上限',
  [resultCodes.teamFolderFixed]: '不能更改所有者和管理员的权限',
  [resultCodes.teamPhoneUnproved]: '请先验证当前手机号',
  [resultCodes.badPhoneNumber]: '手机号不正确，请填写7至15位数字，国外号码以“+”开头',
  [resultCodes.tooManyTeams]: '创建的团队数量超出上限',
  [resultCodes.teamLevelGone]: '该权限已被其他管理员取消',

  [resultCodes.shareGone]: '分享链接不存在或已被取消',
  [resultCodes.wrongSharePassword]: '访问密码错误',
  [resultCodes.badSharePassword]: '请输入6位数字或字母',
  [resultCodes.shareSaveGone]: '转存任务不存在或已结束',
  [resultCodes.badMailAddress]: '收件人邮箱地址不正确，请重新填写',
  [resultCodes.mailNotSent]: '邮件发送失败，请稍后再试',
  [resultCodes.tooMuchSent]: '今天发送的邮件和短信已达上限，请明天再试',
  [resultCodes.notInGroup]: '共享组已解散，或你已不是其成员',
  [resultCodes.notOwnGroupItem]: '不能修改或删除其他成员添加的内容',
  [resultCodes.tooManyGroups]: '共享组的数量超出上限',
  [resultCodes.invitationEnded]: '邀请已失效',
  [resultCodes.teamSpaceFull]: ['团队空间不足', 'teamRecycleBin'],
  [resultCodes.ownerSpaceFull]: '共享组创建人的空间不足，请联系其清理',
  [resultCodes.ownerRestricted]: '共享组创建人的账号功能受限，请联系其处理',
  [resultCodes.inboxGone]: '收集链接不存在或已失效',
  [resultCodes.inboxClosed]: '文件收集已停止',
  [resultCodes.inboxEnded]: '文件收集已截止',
  [resultCodes.inboxBusy]: '上传的人太多，请稍后再试',

  [resultCodes.teamNoticeGone]: '该通知不存在或已失效',
  [resultCodes.teamWishDecided]: '该申请已由其他管理员处理',

  [resultCodes.archiveUnreadable]: '压缩包已损坏或格式不受支持',
  [resultCodes.archiveExcessive]: '压缩包的内容过大或过多',
  [resultCodes.archiveEntriesLeftOut]: '链接和路径不安全的项目未被解压',
  [resultCodes.archiveTaskGone]: '解压任务不存在或已取消',
  [resultCodes.archiveNamesLocked]: '压缩包的文件列表已加密，解压后才能查看',
  [resultCodes.pdfUnreadable]: '无法读取文档中的文字',
  [resultCodes.pdfExcessive]: '文档的内容过大或过多',

  [resultCodes.linkNotSupported]: '只支持 http、https 和磁力链接',
  [resultCodes.linkDead]: '链接无法访问或已失效',
  [resultCodes.hostNotPublic]: '不能下载内部网络中的地址',
  [resultCodes.torrentUnreadable]: '种子已损坏或无法识别',
  [resultCodes.torrentPathUnsafe]: '种子中的文件路径不安全，无法下载',
  [resultCodes.torrentWithoutSource]: '暂时没有可用的下载源，请稍后重试',
  [resultCodes.noTorrentProgram]: '服务所在的电脑缺少 aria2，无法下载种子和磁力链接',
  [resultCodes.fetchTooLong]: '下载时间过长，已停止',
  [resultCodes.magnetUnreadable]: '磁力链接不完整或无法识别，请重新复制',
  [resultCodes.torrentWithoutTracker]: '链接或种子没有附带 Tracker 地址，找不到下载源，请换一个',

  [resultCodes.noteChanged]: '笔记已在别处修改',

  [resultCodes.uploadGone]: '上传已失效，请重新上传',
  [resultCodes.uploadIncomplete]: '文件尚未上传完整',
  [resultCodes.contentTaken]: '服务中已有SHA-1相同的另一份内容，无法保存该文件',
  [resultCodes.serviceDiskFull]: '服务所在电脑的磁盘空间不足，请稍后再试',
  [resultCodes.uploadMismatch]: '收到的内容与文件不符，本地文件可能已变更',
  [resultCodes.pageUploadGone]: '上传已失效，请重新上传',
  [resultCodes.pageSignInEnded]: '登录态已失效，请重新登录',
};

function lineOf(code: number): readonly [text: string, way?: WayOn] {
  const line = (refusals as Partial<Record<number, string | [string, WayOn]>>)[code];
  return typeof line === 'object' ? line : [line ?? `操作失败（${code}）`];
}

/** The text that a person reads for a code. */
export function resultText(code: number): string {
  return lineOf(code)[0];
}

export function wayOn(code: number): WayOn | undefined {
  return lineOf(code)[1];
}
