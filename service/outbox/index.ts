export { isMailAddress, isPhoneNumber, Outbox, plainReceiver, type Mail } from './outbox';
export { VerifyCodes } from './verifyCodes';
