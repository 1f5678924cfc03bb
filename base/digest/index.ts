/** SHA-1 of files and their blocks, computed in worker threads. */
export { DigestError, fingerprint, fingerprintOf } from './filePass';
export {
  FileDigests,
  type DigestJob,
  type FileDigest,
  type GrowingDigest,
  type SmallFile,
} from './fileDigests';
