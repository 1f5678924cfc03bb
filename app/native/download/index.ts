/** The download engine. `app/native/api/download` describes it. */
export { DownloadDelegateV8 } from './downloadDelegate';
export { DownloadSDKV8 } from './downloadEngine';
