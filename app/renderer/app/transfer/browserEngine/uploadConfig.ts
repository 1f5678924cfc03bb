import type { retMsgs } from './retMsgs';

/** Holds nothing until a page configures the engine. */
export const uploadConfig: { retMsgs?: typeof retMsgs } = {};
