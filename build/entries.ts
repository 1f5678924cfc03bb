import { workerPrograms } from '../base/worker/workerPrograms';

/**
 * What the build makes. Node programs and workers go to `out/<name>.js`, pages to
 * `out/renderer/<name>/index.html`, classic scripts to `out/<name>.js` as one file without imports.
 */

/** Name below `out/` → source file. */
export const programs: Record<string, string> = {
  launcher: 'app/launcher/index.ts',
  handOver: 'app/launcher/handOver.ts',
  'service/index': 'service/index.ts',
  ...Object.fromEntries(
    Object.entries(workerPrograms).map(([name, source]) => [`workers/${name}`, source]),
  ),
  installer: 'app/main/updater/installer.ts',
  clientPackages: 'build/clientPackages.mjs',
  startProblem: 'app/main/startup/startProblem.ts',
  'companions/login': 'companions/login/index.ts',
  'companions/signInScreen': 'companions/login/screen/index.ts',
  'companions/player': 'companions/player/index.ts',
  'companions/sendPaths': 'companions/sendPaths/index.ts',
};

/** Built by itself: what it shared with other programs would come in many files, which delay the start. */
export const mainProcess: Record<string, string> = { 'main/index': 'app/main/index.ts' };

/** Scripts that run in a page before its own, so they can't import anything at run time. */
export const pageScripts: Record<string, string> = {
  'main/bridge': 'app/main/pageBridge/page/index.ts',
};

/** Page name → its HTML file. */
export const pages: Record<string, string> = {
  worker: 'app/renderer/common/worker/index.html',
  preview: 'app/renderer/common/preview/index.html',
  settings: 'app/renderer/common/settings/index.html',
  promly: 'app/renderer/common/promly/index.html',
  update: 'app/renderer/common/update/index.html',
  connecting: 'app/renderer/common/connecting/index.html',
  login: 'companions/login/page/index.html',
  player: 'companions/player/page/index.html',
};

/** Pages that share no script with the others, whose start would have to load it in more pieces. */
export const pagesApart: Record<string, string> = {
  app: 'app/renderer/app/index.html',
  noteview: 'resting/noteview/index.html',
};

/**
 * What the main window loads with every start comes in these pieces, each with all that it needs: a script of
 * its own costs the browser some 50 KB and the start a request, however small it is. The views' entries stay
 * out, since they act when they are loaded.
 */
export const mainWindowPieces: Record<string, RegExp> = {
  drive: /app\/views\/disk\/(?!index|register)/,
  delayed:
    /app\/(operations\/(team\/)?index|views\/(taskmanager|search|safebox)\/(?!index|register))/,
};

/** Files copied as they are: target below `out/` → source. */
export const copies: Record<string, string> = {
  'starter.mjs': 'app/main/updater/starter.mjs',
  'fittingNode.mjs': 'app/main/updater/fittingNode.mjs',
  'static/icons/logo.svg': 'app/static/icons/logo.svg',
  'static/icons/zyvo_logo.ico': 'app/static/icons/zyvo_logo.ico',
  'static/icons/zyvo_icon18Template.png': 'app/static/icons/zyvo_icon18Template.png',
  'static/icons/types': 'app/static/icons/types',
  'static/styles/scrollBars.css': 'app/static/styles/scrollBars.css',
  'main/native/protocol.json': 'protocol/generated/protocol.json',
  'main/native/protocolPreload.json': 'protocol/generated/protocolPreload.json',
};
