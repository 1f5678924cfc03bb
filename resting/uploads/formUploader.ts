/*
 * Uploads a file by submitting its own HTML form into a hidden frame. `upload` prepares and
 * submits the form, then waits for the answer page to call `window.zyvo_post_end` or for the timer
 * to run out; both lead to `end`, which sets the task's final state. The callback is a single
 * global that each upload replaces, so only the latest form can be heard.
 */
import { cookie } from '@shared/base/cookie';
import { serviceAddress } from '@shared/base/serviceAddress';
import { translateCgi } from '@shared/base/urlTranslator';
import type { ErrorInfo } from '@transfer/tasks/vocabulary';
import { engineCodes } from './retMsgs';
import type { Uploader } from './uploadConfig';
import type { WebFileTask } from './webFileTask';

declare global {
  interface Window {
    /** The service's answer page calls it with the result of the latest form. */
    zyvo_post_end?: (result: { ret: number }) => void;
  }
}

const FRAME_NAME = '_form_upload_iframe_';
const TIME_OUT = 180_000;

/** Posts one whole file into a hidden frame: no progress, no pause. */
export class FormUploader implements Uploader {
  /**
   * The form outlives a failed try, so the hidden fields must be added only once.
   */
  private _has_append_form_input = false;
  /**
   * Five tries after the first, so six failed submits end the task. The count isn't set back
   * between calls of `upload`.
   */
  private _form_upload_re = 5;

  constructor(private readonly task: WebFileTask) {}

  upload(): void {
    const form = this.prepareForm();
    this.task.log('formUpload start');
    try {
      form.submit();
    } catch {
      return this.retry();
    }
    const timer = setTimeout(
      () => this.end({ ret: engineCodes.formTimeout, msg: '(10001)上传超时，请稍后重试' }),
      TIME_OUT,
    );
    window.zyvo_post_end = ({ ret }) => {
      clearTimeout(timer);
      // A failed form keeps its file for the next try.
      if (ret === 0 || this.task.getState() === 'stop') form.reset();
      setTimeout(() => this.end(ret === 0 ? undefined : { ret }));
    };
  }

  private prepareForm(): HTMLFormElement {
    const node = this.task.getFileNode();
    const form = node.getRawForm()!;
    const action = translateCgi(serviceAddress('/diffsync/'));
    // The frame must exist before the submit, or the browser would open the answer in a new
    // window.
    if (!document.getElementById(FRAME_NAME)) addFrame();
    Object.assign(form, { method: 'post', action, target: FRAME_NAME });
    form.enctype = 'multipart/form-data';
    Object.assign(form.style, { position: 'absolute', left: '-9999px', top: '-9999px' });
    // A form outside the document isn't submitted.
    document.body.append(form);
    this.task.log('formupload start');
    if (this._has_append_form_input) return form;
    this._has_append_form_input = true;
    const skey = cookie.get('skey') ?? '';
    const fields = { name: 'web', ppdir: node.getPPdirKey(), pdir: node.getPdirKey(), skey };
    for (const [name, value] of Object.entries(fields)) {
      form.append(Object.assign(document.createElement('input'), { type: 'hidden', name, value }));
    }
    return form;
  }

  private retry(): void {
    this.task.log('formupload submit error');
    if (this._form_upload_re === 0) {
      // Ends in a later turn, after the call of `upload` has returned to its caller.
      setTimeout(() => this.end({ ret: engineCodes.formNotSent }), 50);
      return;
    }
    this._form_upload_re -= 1;
    this.upload();
  }

  private end(error?: ErrorInfo): void {
    // A task stopped while the form was under way stays stopped, whatever the answer says.
    if (this.task.getState() === 'stop') return;
    // Set before the state changes, so whoever hears of the error can read its cause.
    if (error) this.task.setErrorInfo(error);
    this.task.changeState(error ? 'error' : 'done');
  }
}

function addFrame(): void {
  const frame = Object.assign(document.createElement('iframe'), { id: FRAME_NAME });
  // A form's `target` finds the frame by its name; the id serves only the look-up in
  // `prepareForm`.
  frame.name = FRAME_NAME;
  frame.style.display = 'none';
  document.body.append(frame);
}
