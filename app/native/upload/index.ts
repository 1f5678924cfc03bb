/**
 * The upload engine. `app/native/api/upload` describes it, and `service/transfer` the road. On a slow line a
 * block goes in portions of some seconds (`Portions`), so that a silent one soon counts as dead.
 */
export { xpUploadSDKJS } from './uploadEngine';
