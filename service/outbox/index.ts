export { isMailAddress, isPhoneNumber, Outbox, type Mail } from './outbox';
export { VerifyCodes } from './verifyCodes';
