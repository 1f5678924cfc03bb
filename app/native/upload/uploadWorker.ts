/*
 * Runs upload orders in a worker, each as a FileUpload whose counters are read for progress.
 */
import { runTasks } from '../transfer';
import { uploadFailures } from './codes';
import { FileUpload } from './fileUpload';
import type { UploadOrder, UploadProgress } from './messages';
import { Portions } from './portions';

/**
 * Shared by the uploads here, so a new one starts with the size already learned.
 */
const portions = new Portions();

runTasks(
  (order: UploadOrder, connections) => new FileUpload(order, connections, portions),
  ({ processed, speed, extraSpeed, isCutOff }): UploadProgress => ({
    processed,
    isCutOff,
    speed: speed.read(),
    extraSpeed: extraSpeed.read(),
  }),
  uploadFailures.unexpected,
);
