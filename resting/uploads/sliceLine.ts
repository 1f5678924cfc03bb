/*
 * Sends the commands of an upload, unpacks the answers and turns each failure into a rejection
 * with a code. The result is reported before the answer is judged, so failures are counted as
 * well. When a request gets no answer, `explain` switches later requests to the backup address and
 * probes the network to tell a dead connection from a blocked one.
 */
import { report } from '@shared/base/report';
import { account } from '@shared/requests/account';
import { postCommand, TransportError, type UploadCommand } from './envelope';
import { engineCodes } from './retMsgs';
import { speedTest } from './speedTest';
import { uploadConfig } from './uploadConfig';

/**
 * The parts are optional because an unreadable answer is treated as an empty envelope.
 */
interface Envelope {
  rsp_header?: { retcode: number; retmsg?: string };
  rsp_body?: { RspMsg_body?: Record<string, object | undefined> };
}

/** The requests of one upload. After a network failure they go to the backup address for good. */
export class SliceLine {
  private _has2002021 = false;

  /** Rejects with a record of `ret` and `msg`. */
  async uploadRequest(command: UploadCommand): Promise<object> {
    const address = this._has2002021 ? uploadConfig.backupUploadUrl : uploadConfig.uploadUrl;
    const started = performance.now();
    const tell = (code: number) => reportPb(command, code, Math.round(performance.now() - started));
    // `explain` always throws, so the lines below see only a text that has arrived.
    const text = await postCommand(address, command, {
      // A piece needs no more than its key, but an announcement is the user's own.
      withCredentials: !this._has2002021 || command.name === 'PreUpload',
      user_flag: account.getType() === 'tolli' ? 1 : 0,
    }).catch((failure: TransportError) => {
      tell(failure.ret);
      return this.explain(failure);
    });
    const { rsp_header: header, rsp_body: body } = parseEnvelope(text);
    // Without a header the code is 2002003, which then fails like any code other than 0.
    const code = header?.retcode ?? engineCodes.answerUnreadable;
    tell(code);
    if (code === 0) return body?.RspMsg_body?.[`zyvo.${command.name}MsgRsp_body`] ?? {};
    throw Object.assign(new TransportError(code, header?.retmsg ?? ''), header);
  }

  private async explain(failure: TransportError): Promise<never> {
    // The flag is set before it is tested, so the very failure that sets it is already probed.
    // From then on failures of other kinds are probed too.
    this._has2002021 ||= failure.ret === engineCodes.noAnswer;
    if (!this._has2002021) throw failure;
    // A probe that succeeds shows the network is up, and the failure becomes 2002029. If the probe
    // fails, the first failure stands.
    throw await speedTest.detectNetwork().then(
      () => new TransportError(engineCodes.blocked, failure.msg),
      () => failure,
    );
  }
}

function parseEnvelope(text: string): Envelope {
  try {
    return (JSON.parse(text) as Envelope | null) ?? {};
  } catch {
    return {};
  }
}

function reportPb({ cmd, name }: UploadCommand, code: number, time: number): void {
  const result = code === 0 ? 0 : 1;
  // The base address lets a relative upload address be parsed. The host reported is that of the
  // usual address, even after the switch to the backup.
  const { hostname } = new URL(uploadConfig.uploadUrl, location.href);
  report.pb({ proto: 'zyvoUpload', cmdname: name, cmd, code, result });
  report.vorda({ cgi: `${hostname}/fileup/zyvo?cmd=${name}`, type: result, code, time });
}
