/** The download engine. `app/native/sdk/download` describes it. */
export { DownloadDelegateV8 } from './downloadDelegate';
export { DownloadSDKV8 } from './downloadEngine';
