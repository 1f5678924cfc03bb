import { resultText } from '@protocol';

/** Codes of failures that happen on this side of the road to the service. */
export const coreCodes = {
  notConnected: -101,
  timedOut: -102,
  unreadableAnswer: -103,
  proxyFailed: -104,
  unreadableRequest: -105,
  notSignedIn: -106,
  closed: -107,
  localData: -108,
  noFreshTickets: -109,
} as const;

const texts: Record<number, string> = {
  [coreCodes.notConnected]: '网络连接失败，请检查网络设置',
  [coreCodes.timedOut]: '网络请求超时，请稍后再试',
  [coreCodes.unreadableAnswer]: '服务返回的数据无法识别，请稍后再试',
  [coreCodes.proxyFailed]: '网络代理异常，请检查您的代理配置',
  [coreCodes.unreadableRequest]: '请求内容有误，无法发送',
  [coreCodes.notSignedIn]: '尚未登录，请先登录',
  [coreCodes.closed]: '客户端正在退出',
  [coreCodes.localData]: '本地数据出现异常，请稍后再试',
  [coreCodes.noFreshTickets]: '登录程序没有响应，请重新启动客户端',
};

export function codeText(code: number): string {
  return texts[code] ?? resultText(code);
}

/** A command that was not done, for the reason that its code names, or the service in its own words. */
export class CommandFailure extends Error {
  constructor(
    readonly code: number,
    text?: string,
  ) {
    super(text || codeText(code));
  }
}

/** Anything else is a fault of the program, which its developers should see. */
export function asFailure(error: unknown): CommandFailure {
  if (error instanceof CommandFailure) return error;
  console.error(error);
  return new CommandFailure(coreCodes.unreadableRequest);
}

export function failureCode(error: unknown): number {
  return asFailure(error).code;
}
