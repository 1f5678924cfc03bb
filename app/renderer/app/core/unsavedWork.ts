import { unsavedTexts } from '@bridge';
import { pause } from '@shared/base/pause';
import { bridge } from '@shared/bridge';
import { zvConfirm, zvToast } from '@shared/ui';
import { store } from './store';

export interface UnsavedWork {
  /** It is watched. */
  isThere(): boolean;
  /** Answers false when some of it has failed. */
  save(): Promise<unknown>;
  /** Answers true when it waits on this computer, and the next page goes on with it. */
  isKept?(): Promise<boolean>;
}

/** A save that takes longer holds no reload up without a word. */
const LONGEST_SAVE = 10_000;
const PATIENCE = 1000;

const works: UnsavedWork[] = [];
const unsaved = () => works.filter((work) => work.isThere());
const isUnsaved = () => unsaved().length > 0;

async function isAllKept(): Promise<boolean> {
  const answers = unsaved().map(async (work) => (await work.isKept?.()) ?? false);
  return answers.length > 0 && (await Promise.all(answers)).every(Boolean);
}

/** Answers false when some has failed. What waited for a module is from then on that one's work. */
async function save(): Promise<boolean> {
  // Nothing reaches the service before the user has signed in again.
  if (store.state.userInfo.noLogin) return false;
  const { length } = works;
  const results = await Promise.allSettled(works.map((work) => work.save()));
  const hasFailed = results.some(
    (result) => result.status === 'fulfilled' && result.value === false,
  );
  return (works.length === length || (await save())) && !hasFailed;
}

/** What would be lost with the page: it is saved before the client quits or the page is loaded anew. */
export function guardWork(work: UnsavedWork): void {
  if (works.push(work) === 1) {
    guardQuit();
    guardReload();
  }
  const tell = () => bridge().emit('zv:unsavedWork', isUnsaved());
  // It may have come before its guard.
  store.watch(work.isThere, tell, { immediate: true });
}

function guardQuit(): void {
  bridge().on('zv:saveWork', () => void saveAndQuit());
}

/** Whoever has just confirmed the quit still sees the window. */
async function saveAndQuit(): Promise<void> {
  const message = '正在完成未结束的操作，随后退出';
  const tellWhetherKept = async () =>
    bridge().emit('zv:unsavedWork', isUnsaved(), await isAllKept());
  const sign = setTimeout(() => {
    zvToast.info({ message, beforeSignIn: true });
    void tellWhetherKept();
  }, PATIENCE);
  const isSaved = (await save()) && !isUnsaved();
  clearTimeout(sign);
  if (!isSaved) await tellWhetherKept();
  bridge().emit('zv:workSaved', isSaved);
}

function guardReload(): void {
  const { navigation } = window as unknown as { navigation: EventTarget };
  let isGivenUp = false;

  function reloadAnyway(): void {
    isGivenUp = true;
    bridge().emit('zv:unsavedWork', false);
    location.reload();
  }

  async function saveAndReload(): Promise<void> {
    const isDone = await Promise.race([save(), pause(LONGEST_SAVE)]);
    if (isDone !== false && !isUnsaved()) return location.reload();
    zvConfirm.alert({
      title: '提示',
      msg: (await isAllKept()) ? unsavedTexts.kept : unsavedTexts.lost,
      okBtnText: '仍然刷新',
      beforeSignIn: true,
      ok: reloadAnyway,
    });
  }

  navigation.addEventListener('navigate', (event) => {
    const { navigationType } = event as Event & { navigationType: string };
    if (navigationType !== 'reload' || isGivenUp || !isUnsaved()) return;
    event.preventDefault();
    void saveAndReload();
  });
}
