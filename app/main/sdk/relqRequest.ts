import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { RelqRequestRecord, SdkError } from '@bridge/records';
import { commandNumbers, type CommandAnswer, type CommandName, type MsgBody } from '@protocol';
import type { CoreSdk, RelqSdk } from '@native/api/core';
import { delay, errorWrap, execPath, logger } from '../common';
import { ProtobufPacker } from './protobufPacker';

export interface RelqContext {
  /** "kesh" or "tolli". */
  loginType: string;
  openid: string;
  uin: string;
  accessToken: string;
  refreshToken: string;
}

const languageTypes: Record<string, number | undefined> = { zh: 2052, en: 1033 };
const MAIN_SET_DELAY = 1000;

/** Sends raw commands of the service and answers with their decoded records. */
export class RelqRequest {
  private readonly packer_: ProtobufPacker;
  private context_: Partial<RelqContext> = {};

  /** Asks for the descriptors of all commands, soon. */
  readonly loadMainProto: () => void;

  constructor(
    private readonly relq_: RelqSdk,
    private readonly sdk_: CoreSdk,
    descriptors = descriptorFolder(),
  ) {
    const started = performance.now();
    const packer = new ProtobufPacker({
      preloadPath: join(descriptors, 'protocolPreload.json'),
      mainPath: join(descriptors, 'protocol.json'),
    });
    this.packer_ = packer;
    this.loadMainProto = delay(() => packer.loadMainProto(), MAIN_SET_DELAY);
    logger.trace(`the packer init cost time ${Math.round(performance.now() - started)}`);
  }

  /** The tokens sent are those of the sign-in, also after the access token was renewed. */
  setContext(context: RelqContext): void {
    this.context_ = context;
  }

  /** Rejects with an `SdkError`; nothing is tried again. */
  async invoke<Name extends CommandName>(
    request: RelqRequestRecord<Name>,
  ): Promise<CommandAnswer<Name>> {
    const { name } = request;
    logger.trace(`[relq-req] ${name}`);
    const answer = await this.send_(request).catch((error: unknown) => {
      throw isSdkError(error) ? error : buildFailure(error);
    });
    try {
      const body = this.packer_.unpack(answer, name).RspMsg_body;
      return (body?.[`.zyvo.${name}MsgRsp_body`] ?? {}) as CommandAnswer<Name>;
    } catch (error) {
      logger.error(`[relq-err] the answer of ${name} can't be read`, error);
      throw { ret: -1, msg: '服务返回的数据无法识别，请稍后再试', from: name } satisfies SdkError;
    }
  }

  private async send_({ name, data, extReqHead, language }: RelqRequestRecord) {
    if (!Object.hasOwn(commandNumbers, name)) throw new Error(`no command ${name}`);
    const record = {
      ReqMsg_body: {
        ext_req_head: {
          token_info: this.tokenInfo_(),
          language_info: { language_type: languageTypes[language || 'zh'] },
          ...extReqHead,
        },
        [`.zyvo.${name}MsgReq_body`]: data,
      },
    } as MsgBody;
    const bytes = await this.packer_.pack(record);
    const command = `zyvo.common.${commandNumbers[name]}`;
    logger.trace(`[relq-req] ${command}, ${name}, ${bytes.length} bytes`);
    return new Promise<Uint8Array>((resolve, reject) => {
      this.relq_.sendRequest(command, bytes, (code, answer, reason) => {
        logger.trace(`[relq-rsp] ${command}, ${name}`);
        if (Number(code) === 0) return resolve(answer);
        logger.error(`[relq-err] ${code}`);
        const ret = Number(code);
        reject({
          ret,
          msg: reason || this.sdk_.getErrCodeInfo(ret),
          from: name,
        } satisfies SdkError);
      });
    });
  }

  private tokenInfo_() {
    const { loginType, accessToken, refreshToken } = this.context_;
    const openid = this.context_.openid || this.context_.uin;
    if (loginType === 'kesh') return { token_type: 0, openid, openkey: '' };
    return { token_type: 1, openid, access_token: accessToken, refresh_token: refreshToken };
  }
}

function isSdkError(error: unknown): error is SdkError {
  return typeof (error as SdkError | undefined)?.ret === 'number';
}

function buildFailure(error: unknown): SdkError {
  return { ret: -1, msg: `请求构建失败：${errorWrap(error).message}` };
}

/** The folder `native` beside the main script; in an unbundled run where the files are made. */
function descriptorFolder(): string {
  const shipped = join(execPath(), 'native');
  if (existsSync(join(shipped, 'protocol.json'))) return shipped;
  return fileURLToPath(new URL('../../../protocol/generated', import.meta.url));
}
