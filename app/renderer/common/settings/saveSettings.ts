import type { HttpProxy } from '@bridge';
import { pause } from '@shared/base/pause';
import { bridge } from '@shared/bridge';
import { isSameProxy } from './pendingProxy';

/** A value that is absent has neither been read yet nor chosen: the stored one stays. */
export interface Choices {
  autoStart: boolean;
  defaultDownloadPath?: string;
  skipDownloadSelection?: boolean;
}

const LONGEST_ANSWER = 10_000;

/** Writes the choices and the pending proxy. Rejects with a text for the user when something is not kept. */
export async function saveSettings(choices: Choices, proxyAtOpening: HttpProxy): Promise<void> {
  const { autoLauncherService } = bridge();
  if (choices.autoStart !== autoLauncherService.getIsEnable()) {
    autoLauncherService.setAutoLaunch(choices.autoStart);
  }
  await Promise.all([
    saveDownloadChoices(choices).catch(failWith('下载位置未能保存，请重试')),
    saveProxy(proxyAtOpening).catch(failWith('代理已生效，但未能保存，请重试')),
  ]);
}

function saveDownloadChoices({ defaultDownloadPath: path, skipDownloadSelection: skip }: Choices) {
  const { preferences } = bridge();
  return Promise.all([
    path && preferences.setDefaultDownloadPath(path),
    skip !== undefined && preferences.setSkipDownloadPathSelection(skip),
  ]);
}

/** The login program keeps the proxy. Its silence matters only to a user who has changed it. */
async function saveProxy(proxyAtOpening: HttpProxy): Promise<void> {
  const service = bridge().autoLauncherService;
  service.setHttpProxy(service.getLastHttpProxy());
  const current = service.getHttpProxy();
  const stored = await inTime(service.loadProxy()).catch(() => undefined);
  service.setProxyToProcess(current);
  if (!isSameProxy(stored ?? proxyAtOpening, current)) await inTime(service.saveCurrentProxy());
}

function inTime<Value>(answer: Promise<Value>): Promise<Value> {
  const late = pause(LONGEST_ANSWER).then(() => Promise.reject(new Error('No answer in time')));
  return Promise.race([answer, late]);
}

function failWith(text: string) {
  return (cause: unknown): never => {
    console.error(text, cause);
    throw new Error(text);
  };
}
