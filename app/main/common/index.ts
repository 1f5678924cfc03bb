/** What every area of the main process builds on: places, logs, assertions, small helpers. */
export { assert } from './assert';
export { green, lightblue, yellow } from './colours';
export { Disposable, toDisposable } from './disposable';
export { Enviroment, enviroment } from '@base/client/enviroment';
export { errorWrap, isNetDomainError } from './errors';
export {
  EXTERNAL_REQUEST,
  EXTERNAL_REQUEST_DOWNLOAD,
  EXTERNAL_REQUEST_PLAYVIDEO,
} from './externalRequest';
export { delay, memorize, within } from '@base/functions';
export { logger, loggerService, type LogLevel } from '@base/log/loggerService';
export { withoutSecrets } from '@base/log/withoutSecrets';
export { endProcess, findProcesses, killProcessByName, type FoundProcess } from './processes';
export { addRelaunchOptions, relaunchOptions, RelaunchOptions } from './relaunchOptions';
export { execPath, requireExpr } from '@base/client/runtimeModules';
export { path2norm, path2unix, shellQuoted } from '@base/text';
export { takeProxyFrom, toProxy, webClient } from './webClient';
