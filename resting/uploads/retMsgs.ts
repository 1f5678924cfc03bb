/** The engine's own failures. */
export const engineCodes = {
  formTimeout: 10001,
  keyExpired: -89012,
  scanReadFailed: 2002001,
  answerUnreadable: 2002003,
  noChannel: 2002004,
  channelsEnded: 2002005,
  unknownUploadState: 2002006,
  scanFailed: 2002010,
  subTasksFailed: 2002013,
  formNotSent: 2002016,
  noStatus: 2002020,
  noAnswer: 2002021,
  notSent: 2002022,
  timeout: 2002025,
  cancelled: 2002026,
  pieceEmpty: 2002027,
  pieceUnreadable: 2002028,
  blocked: 2002029,
} as const;

const NETWORK = '网络异常，请重试上传';
const SERVER = '服务器异常，请重试上传';
const PIECE = '分片上传失败，请重试上传';
const SCAN = '文件扫描结果异常，请重试上传';
const GONE = '文件可能被移动或删除，请重新上传';

/**
 * An empty text makes `get` pass over the code and use the caller's fallback.
 */
const withoutText = [
  2002013, -89002, -89004, -89005, -89006, -89010, -89011, -89012, -89013, -89016, -89025, -89030,
  -89101, -89102, -89103, -89104, -89105, -89106, -29100, -29101, -29107,
];

/**
 * One shared object: the settings write a page's own texts into it, and `get` looks them up at
 * each call.
 */
const codeMap: Record<number, string> = {
  1029: '文件过大，无法上传，请升级最新浏览器',
  2002001: '可能修改了文件，请重试上传',
  2002004: '上传通道中断，没有上传的通道信息',
  2002005: PIECE,
  2002006: PIECE,
  2002007: NETWORK,
  2002008: SERVER,
  2002009: '网络超时，请重试上传',
  2002010: SCAN,
  2002014: '容量不足，上传失败',
  2002015: '流量不足，上传失败',
  2002016: '上传失败，请升级最新浏览器',
  2002017: '文件过大，无法上传',
  2002020: SERVER,
  2002021: NETWORK,
  2002022: NETWORK,
  2002023: GONE,
  2002024: SCAN,
  2002025: NETWORK,
  2002026: '网络断开，请重试上传',
  2002027: GONE,
  2002028: '浏览器环境异常，请使用最新Chrome浏览器',
  2002029: '当前网络环境可能阻止了上传文件，请重试',
  ...Object.fromEntries(withoutText.map((code) => [code, ''])),
};

/**
 * Codes for which a further try is pointless. Any code not listed counts as worth retrying,
 * unknown ones included.
 */
const finalCodes = new Set([
  -3000, 1024, 4000, 10000, 190011, 190050, 190051, 190061, 190062, 190063, 190065, 2002023,
  2002027,
]);

/** What the user reads for the code of a failed upload, and whether another try may help. */
export const retMsgs = {
  codeMap,

  // The fallback is shown without the code: -89002 with "x" gives "x", and without a fallback
  // "(-89002)上传失败，请稍后重试". A known text wins over the fallback. It doesn't use `this`, so it can be
  // handed on as a bare function, as the settings do.
  get(code: number, fallback?: string): string {
    // An HTTP status gets the network text before the map is asked, so 503 gives
    // "(503)网络异常，请重试上传".
    const isHttpStatus = code >= 400 && code < 600;
    const text = isHttpStatus ? NETWORK : codeMap[code];
    return text ? `(${code})${text}` : fallback || `(${code})上传失败，请稍后重试`;
  },

  canRetry(code: number): boolean {
    return !finalCodes.has(code);
  },
};
