export { isMailAddress, Outbox, type Mail } from './outbox';
export { VerifyCodes } from './verifyCodes';
