import type { SdkError } from '@bridge/records';
import type { RequestSpace } from '@protocol';
import type { CoreSdk, ResultsOf } from '@native/api/core';
import { green, logger, yellow } from '../common';

export interface SdkContext {
  loginType: string;
  openid: string;
  uin: number | string;
}

type Operation = (...args: unknown[]) => unknown;
type NativeCallback = (code: number | string, ...results: unknown[]) => void;

/** Calls the core SDK's operations and turns their failures into `SdkError` records. */
export class SDKRequest {
  private ctx_: (SdkContext & { uin: number }) | null = null;

  constructor(
    private readonly sdk_: CoreSdk,
    private readonly cachePath_: string,
    private readonly operations_: object = sdk_,
  ) {}

  /** The same user's requests for one space. */
  inSpace(space: RequestSpace): SDKRequest {
    const request = new SDKRequest(this.sdk_, this.cachePath_, this.sdk_.inSpace(space));
    request.ctx_ = this.ctx_;
    return request;
  }

  setContext(context: SdkContext): void {
    this.ctx_ = { ...context, uin: Number.parseInt(String(context.uin), 10) };
    this.sdk_.setUin(this.ctx_.uin);
    this.sdk_.setCachePath(this.cachePath_);
    this.sdk_.reset();
  }

  getUin(): number | undefined {
    return this.ctx_?.uin;
  }

  getOpenid(): string | undefined {
    return this.ctx_?.openid;
  }

  getLoginType(): string | undefined {
    return this.ctx_?.loginType;
  }

  /** For operations that answer once: resolves with the results after the code. */
  invoke<Name extends string>(operation: Name, ...args: unknown[]): Promise<ResultsOf<Name>> {
    return new Promise((resolve, reject) => {
      this.call_(operation, args, (error, results) => {
        if (!error) return resolve(results as ResultsOf<Name>);
        logger.error(`[err] ${error.msg}`);
        reject(error);
      });
    });
  }

  /** For operations that answer several times; the last argument gets (error) or (null, results). */
  invokeCallback<Name extends string>(
    operation: Name,
    ...args: [...unknown[], (error: SdkError | null, results?: ResultsOf<Name>) => void]
  ): void {
    const callback = args.at(-1);
    if (typeof callback !== 'function') throw new Error(`method: ${operation} need a callback`);
    this.call_(operation, args.slice(0, -1), (error, results) => {
      if (error) logger.error(`[err] ${error.ret} ${error.msg}`);
      if (error) callback(error);
      else callback(null, results as ResultsOf<Name>);
    });
  }

  syncInvoke(operation: string, ...args: unknown[]): unknown {
    const run = this.operation_(operation);
    logger.trace(`[req] ${operation}`);
    const result = run(...args);
    logger.trace(`[rsp] ${operation}`);
    return result;
  }

  private call_(
    operation: string,
    args: unknown[],
    answered: (error: SdkError | null, results: unknown[]) => void,
  ): void {
    const run = this.operation_(operation);
    logger.trace(yellow(`[req] ${operation}`));
    const callback: NativeCallback = (code, ...results) => {
      logger.trace(green(`[rsp] ${operation} (${code})`));
      const ret = Number(code);
      if (ret === 0) return answered(null, results);
      const msg = String(results[0] || this.sdk_.getErrCodeInfo(ret));
      answered({ ret, msg, from: operation }, []);
    };
    run(...args, callback);
  }

  private operation_(name: string): Operation {
    const operation = (this.operations_ as Record<string, unknown>)[name];
    if (typeof operation !== 'function') throw new Error(`method: ${name} not exists`);
    return operation.bind(this.operations_) as Operation;
  }
}
