/** Starts the built client against a service of its own, and gives its windows as Playwright pages. */
export { freePort } from './freePort';
export { prepareClient, type ClientOptions, type ClientWindows } from './preparedClient';
export { startClient, type TestClient } from './testClient';
export { startDisplay, startWebBrowser, type WebBrowser } from './webBrowser';
export { startDesktop, type TestDesktop } from './testDesktop';
