/*
 * Listens to the main process over the bridge and passes its messages on to the store, the event
 * emitter, the reports and the toasts. Two exchanges send something back: a notice returns its id
 * with the chosen button, and a quit is confirmed once the transfer records are stored. The
 * transfer list may not be registered yet, so each step that needs it checks for it first.
 */
import { bridge } from '@shared/bridge';
import { whenIn } from '@shared/base/gate';
import { report } from '@shared/base/report';
import { tellServiceBack } from '@shared/base/returns';
import { emitter } from '@core/emitter';
import { lastWork } from '@core/lastWork';
import { store } from '@core/store';
import { showNativeNotice, zvToast } from '@shared/ui';

/**
 * The id travels back with the answer, so the main process can tell which notice was meant.
 */
interface NoticeRequest {
  id: number;
  title: string;
  msg: string;
  hint: string;
  confirm: string;
  cancel: string;
}

interface ExternalRequest {
  type: string;
  payload: unknown;
}

/** Does what the main process asks of this window. */
export function followMainProcess(): void {
  const main = bridge();
  main.on('nativeNotice', (_event, request: NoticeRequest) => void answerNotice(request));
  main.on(
    'nativeReport',
    (_event, { id, content }: { id: string; content: Record<string, unknown> }) =>
      report.beacon(id, content),
  );
  main.on('ulmoReport', (_event, options: Record<string, unknown>) => report.ulmo(options));
  main.on(
    'EXTERNAL_REQUEST',
    whenIn((_event, request: ExternalRequest) => runExternal(request)),
  );
  main.shellUploadService.on('upload', (paths) => emitter.emit('upload:shellUpload', paths));
  main.on('zv:renderQuit', () => void prepareQuit());
  main.on('zv:sessionLost', () => store.commit('userInfo/showLogin'));
  main.on('zv:serviceBack', tellServiceBack);
  main.on('zv:reopened', () => zvToast.warn('Zyvo意外关闭，已重新打开'));
  followSight();
}

function followSight(): void {
  // Two sources decide whether the window is in sight, and each reports only its own change. The
  // last word of the main process is therefore kept and combined with document.hidden whenever
  // either speaks.
  let isPutAway = false;
  const look = () => store.commit('control/setInSight', !isPutAway && !document.hidden);
  document.addEventListener('visibilitychange', look);
  bridge().on('zv:putAway', (_event, isAway: boolean) => {
    isPutAway = isAway;
    look();
  });
}

/** The main process puts a bound on this wait. */
async function prepareQuit(): Promise<void> {
  await lastWork.finish();
  // Uploads stop before the records are stored, so that none begins while they are written. The
  // list closes only afterwards, since storing still has to write to it.
  store.commitIfLoaded('manager/stopUploads');
  if (store.hasModule('manager')) await store.dispatch('manager/storeRecordList');
  store.commitIfLoaded('manager/closeRecordList');
  bridge().ui.setRenderFinish();
}

/** Writes the task records that are due; nothing while there is no transfer list. */
export function saveRecords(): void {
  store.commitIfLoaded('manager/saveRecordList');
}

async function answerNotice({ id, title, msg, hint, confirm, cancel }: NoticeRequest) {
  const choice = await showNativeNotice(
    title,
    msg,
    hint,
    { text: confirm, action: () => 'confirm' },
    { text: cancel, action: () => 'cancel' },
    { action: () => 'close' },
  );
  bridge().emit('nativeNotice', id, choice);
}

/** A link opened elsewhere asks for a download or for a film. */
async function runExternal(request: ExternalRequest): Promise<void> {
  // Loaded only when such a request comes, so the window does not carry it from the start.
  const { handleExternalProtocolRequest } = await import('@operations/externalRequest');
  handleExternalProtocolRequest(request);
}
