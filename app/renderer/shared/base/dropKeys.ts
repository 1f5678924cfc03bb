import { keepKeys } from '../gestures';

const PAUSE = 500;

/**
 * Whoever is led away by what others have done goes on typing for a moment. These keys were for what was there
 * before, and reach nothing until the user pauses.
 */
export function dropKeysUntilPause(): void {
  let pause: ReturnType<typeof setTimeout>;
  const drop = () => {
    clearTimeout(pause);
    pause = setTimeout(letGo, PAUSE);
    return true;
  };
  const letGo = keepKeys(drop);
  drop();
}
