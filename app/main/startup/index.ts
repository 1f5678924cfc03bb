/** How the client comes up, and what happens when it can't. */
export { startApp } from './startApp';
