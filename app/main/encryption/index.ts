/*
 * Creates one shared service that takes its time from the system clock.
 */
import { EncryptService } from './encryptService';

export { EncryptService };
export const encryptService = new EncryptService();
