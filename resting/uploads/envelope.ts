/*
 * Carries the upload engine's commands over HTTP. `postCommand` wraps a request in the JSON
 * envelope and adds the bytes as a second form field; `send` does the actual exchange and turns
 * each way it can fail into a `TransportError` with a code. An answer that arrives with a 2xx
 * status resolves even if its envelope holds a refusal, so callers must still look at the return
 * code inside.
 */
import type { ExtReqHead } from '@protocol';
import { constants } from '@shared/base/constants';
import { engineCodes } from './retMsgs';

/**
 * In milliseconds, for the whole exchange, the sending of the bytes included.
 */
const TIME_OUT = 120_000;

export interface UploadCommand {
  cmd: number;
  name: string;
  extReqHead?: ExtReqHead;
  data: { req: object; blob?: Blob };
  /** Hears the bytes sent so far. */
  uploadProgress?: (sent: number) => void;
}

/** A request that HTTP itself has failed. */
export class TransportError extends Error {
  constructor(
    readonly ret: number,
    readonly msg: string,
  ) {
    super(msg);
  }
}

/** Posts one command as a form, and gives the answer's text. */
export function postCommand(
  address: string,
  { cmd, name, extReqHead, data, uploadProgress }: UploadCommand,
  { withCredentials = true, user_flag }: { withCredentials?: boolean; user_flag?: number } = {},
): Promise<string> {
  const version = { major_version: 3, minor_version: 0, fix_version: 0, version: 0 };
  // An undefined `user_flag` is dropped by `JSON.stringify`, as is a missing `extReqHead` below.
  const req_header = { cmd, appid: constants.APPID, ...version, user_flag };
  const ReqMsg_body = { ext_req_head: extReqHead, [`zyvo.${name}MsgReq_body`]: data.req };
  const form = new FormData();
  form.append('json', JSON.stringify({ req_header, req_body: { ReqMsg_body } }));
  if (data.blob) form.append('upload', data.blob);
  return send('POST', `${address}?cmd=${cmd}`, form, (request) => {
    request.withCredentials = withCredentials;
    if (!uploadProgress) return;
    // `loaded` counts the whole form, the JSON and the field headers too, so it can run past the
    // size of the blob.
    request.upload.onprogress = (event) => event.lengthComputable && uploadProgress(event.loaded);
  });
}

/** Rejects with a `TransportError`. */
export function send(
  method: string,
  address: string,
  body?: FormData,
  prepare?: (request: XMLHttpRequest) => void,
): Promise<string> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    const fail = (ret: number, msg: string) => reject(new TransportError(ret, msg));
    request.onload = () => {
      const { status, statusText } = request;
      // `onload` comes with any HTTP status, so a 502 arrives here as well and is rejected with
      // 502 as its `ret`.
      if (status >= 200 && status < 300) return resolve(request.responseText);
      const headers = JSON.stringify(request.getAllResponseHeaders().split('\r\n'), null, '\t');
      fail(status || engineCodes.noStatus, `${statusText}\n ${headers}`);
    };
    request.ontimeout = () => fail(engineCodes.timeout, 'The request has timed out');
    request.onabort = () => fail(engineCodes.cancelled, 'The request was cancelled');
    request.onerror = () => fail(engineCodes.noAnswer, 'No answer came');
    try {
      request.open(method, address);
      request.timeout = TIME_OUT;
      // After `open` and before `send`, so handlers set on `request.upload` are in place when the
      // first bytes leave.
      prepare?.(request);
      request.send(body);
    } catch (error) {
      // `open` and `send` can throw at once; caught here, that too reaches the caller as a
      // `TransportError`.
      fail(engineCodes.notSent, String(error));
    }
  });
}
