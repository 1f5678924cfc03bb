/** SHA-1 of files and their blocks, computed in worker threads. */
export { DigestError, fingerprintOf } from './filePass';
export { FileDigests, type DigestJob, type FileDigest, type GrowingDigest } from './fileDigests';
