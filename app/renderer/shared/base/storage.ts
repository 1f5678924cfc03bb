const PREFIX = 'zyvo_';

/** What the window remembers across restarts, as text. A missing key reads as null. */
export const storage = {
  get(key: string): string | null {
    return localStore()?.getItem(PREFIX + key) ?? null;
  },
  set(key: string, value: string | number | boolean): void {
    localStore()?.setItem(PREFIX + key, String(value));
  },
  remove(key: string): void {
    localStore()?.removeItem(PREFIX + key);
  },
};

/** A page may be denied its store; reading the property then throws. */
function localStore(): Storage | undefined {
  try {
    return window.localStorage;
  } catch {
    return undefined;
  }
}
