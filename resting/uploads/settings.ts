/*
 * Fills the one settings object that the engine's modules share, putting defaults where the page
 * gave nothing. It also adds the page's error texts to the common map and lends the lookup to
 * `BaseTask`. A later call starts from the defaults again and does not build on the earlier
 * settings.
 */
import { constants } from '@shared/base/constants';
import { serviceAddress } from '@shared/base/serviceAddress';
import { BaseTask } from '@transfer/offline/baseTask';
import { support } from './support';
import { FormUploader } from './formUploader';
import { retMsgs } from './retMsgs';
import { SliceUploader } from './sliceUploader';
import { uploadConfig, type UploadConfig, type UploadSettings } from './uploadConfig';

export type GivenSettings = Partial<UploadSettings> & { codeMap?: Record<number, string> };

/** Replaces every setting; zero and an empty text count as not given. Processors and codes stay. */
export function set(given: GivenSettings = {}): UploadConfig {
  const backupUploadUrl = serviceAddress('/vantorup_v2/zyvo');
  const usualUrl = constants.IS_DEBUG ? serviceAddress('/upload_test/zyvo') : backupUploadUrl;
  // The texts are merged into those already there, so they add up over several calls.
  Object.assign(retMsgs.codeMap, given.codeMap);
  BaseTask.errorText = retMsgs.get;
  // The object is changed in place because other modules hold a reference to it. A hook that isn't
  // given is written as undefined, which removes one set earlier.
  return Object.assign(uploadConfig, {
    biz: given.biz || 'disk',
    dndEnable: given.dndEnable !== false,
    dndCt: given.dndCt,
    beforeSelect: given.beforeSelect,
    afterSelect: given.afterSelect,
    beforeDnd: given.beforeDnd,
    afterDnd: given.afterDnd,
    canDnd: given.canDnd,
    handleDndFail: given.handleDndFail,
    createDirThread: given.createDirThread || 6,
    scanThread: given.scanThread || 1,
    uploadThread: given.uploadThread || 1,
    retryCount: given.retryCount || 3,
    extInfoEnable: given.extInfoEnable !== false,
    formInputCt: given.formInputCt || '_zv_form_upload_ct',
    emptyFileSHA: given.emptyFileSHA || 'da39a3ee5e6b4b0d3255bfef95601890afd80709',
    fragmentSize: 512 * 1024,
    uploadModeCls: given.uploadModeCls ?? (support.sliceUpload() ? SliceUploader : FormUploader),
    retMsgs,
    uploadUrl: given.uploadUrl || usualUrl,
    backupUploadUrl,
  });
}
