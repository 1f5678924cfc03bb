/**
 * How the client comes up, and what happens when it can't. A start is handed over to the client that runs.
 */
export { startApp } from './startApp';
