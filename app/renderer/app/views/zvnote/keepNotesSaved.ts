import { store } from '@core/store';
import { unsavedNotes } from '@features/notes';
import { pause } from '@shared/base/pause';
import { bridge } from '@shared/bridge';
import { zvConfirm } from '@shared/ui';

const SAVING_INTERVAL = 10_000;

/** A save that takes longer holds no reload up without a word. */
const LONGEST_SAVE = 10_000;

const isUnsaved = () => unsavedNotes(store.state.zvnote!).length > 0;
const save = () => store.dispatch('zvnote/autoSave');

/** Saves from time to time, and before the client quits or the page is loaded anew. */
export function keepNotesSaved(): void {
  setInterval(() => void save(), SAVING_INTERVAL);
  guardQuit();
  guardReload();
}

function guardQuit(): void {
  const main = bridge();
  store.watch(isUnsaved, (unsaved) => main.emit('zv:unsavedWork', unsaved));
  main.on('zv:saveWork', () => void save().then(() => main.emit('zv:workSaved', !isUnsaved())));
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
    await Promise.race([save(), pause(LONGEST_SAVE)]);
    if (!isUnsaved()) return location.reload();
    zvConfirm.alert({
      title: '提示',
      msg: '您可能有数据没有保存',
      okBtnText: '仍然刷新',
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
