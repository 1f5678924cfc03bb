/*
 * Command for uploading paths: exits with 0 once they are sent, 1 on failure and 2 without
 * arguments.
 */
import { sendPaths } from './sendPaths';

const paths = process.argv.slice(2);
if (paths.length === 0) {
  console.error('Names files and folders to upload: sendPaths <path> …');
  process.exit(2);
}
try {
  await sendPaths(paths);
  process.exit(0);
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}
