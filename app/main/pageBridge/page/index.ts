/** Runs in every window of the client before its page; built as one classic script. */
export { installBridge } from './installBridge';
