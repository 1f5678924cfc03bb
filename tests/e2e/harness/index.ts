/** Starts the built client against a service of its own, and gives its windows as Playwright pages. */
export { freePort } from './freePort';
export { startClient, type ClientOptions, type TestClient } from './testClient';
export { startDesktop, type TestDesktop } from './testDesktop';
