/**
 * The download engine. `app/native/api/download` describes it. It writes beside the target: `.zvdl` holds
 * the data, `.zvcfg` and `v1.zvcfg` in turn which ranges are there. The target appears complete, checked and
 * on the disk, or not at all.
 */
export { DownloadDelegateV8 } from './downloadDelegate';
export { DownloadSDKV8 } from './downloadEngine';
