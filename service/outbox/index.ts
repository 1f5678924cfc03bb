export { isMailAddress, isPhoneNumber, Outbox, plainReceiver } from './outbox';
export { VerifyCodes } from './verifyCodes';
