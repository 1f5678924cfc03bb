/*
 * Turns a key press in the player's page into a single call on the playback or the full-screen
 * switch. The table of actions is built anew for each event, so it depends on what has the focus
 * and reads time and volume as they are now.
 */
import type { Playback } from './playback';

const SEEK_STEP = 5;
const VOLUME_STEP = 0.1;

/** The player's keys. A focused button keeps space and Enter, the volume slider its arrows. */
export function pressKey(
  event: KeyboardEvent,
  playback: Playback,
  toggleFullScreen: () => void,
): void {
  if (event.ctrlKey || event.altKey || event.metaKey) return;
  const target = event.target as HTMLElement;
  const isButton = target.tagName === 'BUTTON';
  const isVolume = target.matches('.volume');
  // An entry that is false counts as no action: the function returns before preventDefault, and
  // the focused control handles the key itself.
  const actions: Record<string, (() => void) | false> = {
    ' ': !isButton && (() => playback.toggle()),
    k: () => playback.toggle(),
    m: () => playback.toggleSound(),
    f: toggleFullScreen,
    Home: !isVolume && (() => playback.seek(0)),
    End: !isVolume && (() => playback.seek(playback.duration)),
    ArrowLeft: !isVolume && (() => playback.seek(playback.time - SEEK_STEP)),
    ArrowRight: !isVolume && (() => playback.seek(playback.time + SEEK_STEP)),
    ArrowUp: !isVolume && (() => playback.setVolume(playback.volume + VOLUME_STEP)),
    ArrowDown: !isVolume && (() => playback.setVolume(playback.volume - VOLUME_STEP)),
  };
  // Shift or Caps Lock turns "k" into "K", so single characters are lowered; names such as
  // "ArrowLeft" must keep their case to be found.
  const action = actions[event.key.length === 1 ? event.key.toLowerCase() : event.key];
  if (!action) return;
  event.preventDefault();
  action();
}
