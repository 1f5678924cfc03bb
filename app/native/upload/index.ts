/** The upload engine. `app/native/sdk/upload` describes it. */
export { xpUploadSDKJS } from './uploadEngine';
