import type { Playback } from './playback';

const seekStep = 5;
const volumeStep = 0.1;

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
  const actions: Record<string, (() => void) | false> = {
    ' ': !isButton && (() => playback.toggle()),
    k: () => playback.toggle(),
    m: () => playback.toggleSound(),
    f: toggleFullScreen,
    Home: !isVolume && (() => playback.seek(0)),
    End: !isVolume && (() => playback.seek(playback.duration)),
    ArrowLeft: !isVolume && (() => playback.seek(playback.time - seekStep)),
    ArrowRight: !isVolume && (() => playback.seek(playback.time + seekStep)),
    ArrowUp: !isVolume && (() => playback.setVolume(playback.volume + volumeStep)),
    ArrowDown: !isVolume && (() => playback.setVolume(playback.volume - volumeStep)),
  };
  const action = actions[event.key.length === 1 ? event.key.toLowerCase() : event.key];
  if (!action) return;
  event.preventDefault();
  action();
}
