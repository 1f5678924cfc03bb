/*
 * Decides whether a link may go on under the signed-in account. Each check waits until the user's
 * information is loaded, compares the link's `uin` with the account, and asks the user when they
 * differ. Passing means returning the parameters; otherwise `OP_RELAUNCH` or `OP_CANCEL` is
 * thrown, which the client's `dispatch` catches. The check for play links adds reports and allows
 * one question at a time.
 */
import type { LoginInfo } from '@bridge';
import { logger } from '@main/common';
import type { RenderNotice, ReportService } from '@main/notices';
import type { LinkParameters } from '../linkParameters';
import { OP_CANCEL, OP_RELAUNCH, ProtocolProcessor } from '../protocolProcessor';
import { accountHint } from './accountHint';
import { StoreFlag, type StoreMirror } from './storeFlag';

export interface Reports extends Pick<ReportService, 'report' | 'ulmo'> {
  /** Name of this release. */
  release: string;
}

export interface LoginCheckerParts {
  store: StoreMirror;
  notice: Pick<RenderNotice, 'show'>;
  account(): Pick<LoginInfo, 'uin' | 'uid'>;
}

/** Lets a link pass when it is meant for the signed-in account, or asks whether to switch. */
export class ProtocolLoginChecker extends ProtocolProcessor {
  private readonly _logined: StoreFlag;

  constructor(protected readonly parts: LoginCheckerParts) {
    super();
    this._logined = new StoreFlag(parts.store, ({ userInfo }) => userInfo?.loaded);
  }

  override async process(
    parameters: LinkParameters,
    isRelaunched: boolean,
  ): Promise<LinkParameters> {
    const { uin } = parameters;
    // A link that names no account passes without waiting.
    if (!uin || (await this.checkUin(uin))) return parameters;
    // The client has already restarted for this link. Asking again could lead from one restart to
    // the next.
    if (isRelaunched) throw OP_CANCEL;
    const choice = await this.parts.notice.show(
      '下载',
      '当前帐户不一致，是否切换账号？',
      `下载请求的账号为 ${this.accountHint(uin)}`,
      '确定',
      '取消',
    );
    // Any answer other than `confirm` drops the link.
    throw choice === 'confirm' ? OP_RELAUNCH : OP_CANCEL;
  }

  /** Resolves when the main window has loaded the signed-in user's information. */
  protected waitingForLogin(): Promise<void> {
    return this._logined.wait();
  }

  protected async checkUin(wanted: string): Promise<boolean> {
    await this.waitingForLogin();
    const { uin, uid } = this.parts.account();
    logger.info(`[client] target uin: ${wanted}, my uin: ${uin}`);
    // Compared as text, so the number 10001 matches `'10001'`. A missing id becomes an empty
    // string, which can't match because callers pass a non-empty `wanted`.
    return [uin, uid].some((own) => String(own ?? '') === wanted);
  }

  protected accountHint(uin: string): string {
    const { uin: own, uid } = this.parts.account();
    // Falls back to `uid` when the account's `uin` is empty or 0.
    return accountHint(uin, String(own || uid));
  }
}

const EVENT = 'zyvo_videojump_pcweb';
const STAGE = { stage: 'receive_request' };

/** The check of play links, which lets the user go on watching a share as who they are. */
export class ProtocolPlayVideoLoginChecker extends ProtocolLoginChecker {
  /**
   * True while a question is open. Shared by all links that go through this instance.
   */
  private isInLoginCheck = false;

  constructor(
    parts: LoginCheckerParts,
    private readonly reports: Reports,
  ) {
    super(parts);
  }

  override async process(
    parameters: LinkParameters,
    isRelaunched: boolean,
  ): Promise<LinkParameters> {
    const { uin, shareKey } = parameters;
    logger.info(`[client] play video target uin: ${uin}, shareKey: ${shareKey}}`);
    if (!uin) {
      await this.waitingForLogin();
      if (!isRelaunched) this.reportReceiveRequest(uin);
      return parameters;
    }
    // A question is already open, so this link is dropped instead of stacking a second one on it.
    if (this.isInLoginCheck) throw OP_CANCEL;
    const isOwn = await this.checkUin(uin);
    this.reportReceiveRequest(uin);
    if (isOwn) return parameters;
    // Checked again because several links may have waited in `checkUin` together. The first to go
    // on opens its question, and the others end here.
    if (this.isInLoginCheck) throw OP_CANCEL;
    if (shareKey) {
      const choice = await this.ask(uin, '继续观看', '切换账号');
      if (choice === 'confirm') return parameters;
      // The buttons change their meaning here: `confirm` goes on watching with the present
      // account, while `cancel` carries the label for switching. Any other answer drops the link.
      throw choice === 'cancel' ? OP_RELAUNCH : OP_CANCEL;
    }
    throw (await this.ask(uin, '确定', '取消')) === 'confirm' ? OP_RELAUNCH : OP_CANCEL;
  }

  private async ask(uin: string, confirm: string, cancel: string) {
    const text = `当前账号与浏览器登录账号(${this.accountHint(uin)})不一致，是否切换账号？`;
    // Set before the first `await`, so no other link can slip in between the check and the
    // question.
    this.isInLoginCheck = true;
    try {
      return await this.parts.notice.show('提示', text, '', confirm, cancel);
    } finally {
      // Also reset when showing the notice fails; otherwise every later play link that names an
      // account would be cancelled.
      this.isInLoginCheck = false;
    }
  }

  private reportReceiveRequest(uin: string | undefined): void {
    this.reports.report(EVENT, STAGE);
    this.reports.ulmo({
      event_id: EVENT,
      event_code: 0,
      common_ext: JSON.stringify(STAGE),
      os: process.platform,
      app_version: this.reports.release,
      uin,
    });
  }
}
