/** The upload engine. `app/native/api/upload` describes it. */
export { xpUploadSDKJS } from './uploadEngine';
