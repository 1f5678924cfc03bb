/**
 * Starts the built client against a service of its own, and gives its windows as Playwright pages. Most
 * tests need one line: `const { page, user, service } = await openDrive({ fill })`. Its service, ports, home
 * folder and (with `display: true`) display are its own, and go when it ends. One of framed or signed-in
 * pages starts its service with `namedService()`.
 *
 * Nothing may depend on the machine's speed: what has to happen while a request is on its way happens
 * between `faults.hold(command)` and the call that it answers.
 */
export { askForOperation } from './operationInPage';
export { accessibilityFaults } from './accessibility';
export { clickAway } from './clickAway';
export { button, closeQuestion, goTo } from './controls';
export { crash, recordedStates } from './crashes';
export { startDisplay } from './display';
export { processesOf } from './endLeftovers';
export { loadNothingLater } from './firstMoments';
export { desktopForTest, openDrive, webBrowserForTest, type OpenDrive } from './forTest';
export { freePort } from './freePort';
export { chooseFromMenu, itemNamed, namesOnScreen } from './listedItems';
export { startLoopbackProxy, type LoopbackProxy } from './loopbackProxy';
export { namedService, recordingBrowser, webWindow } from './webPages';
export type { ClientOptions, ClientWindows } from './preparedClient';
export { reachesService } from './reachesService';
export { pressInFrame, signIn, signInAgain } from './signIn';
export { readClientLog, type TestClient } from './testClient';
export { startWebBrowser } from './webBrowser';
export { startDesktop, type TestDesktop } from './testDesktop';
export { transferInPage } from './transfersInPage';
export {
  chooseFiles,
  cloudTree,
  dropPaths,
  inCloud,
  localTree,
  pickFiles,
  writeTree,
} from './uploads';
export { askForDownload, downloadItem, fillDrive, openTransferList, taskRow } from './downloads';
export { switchTo } from './teams';
