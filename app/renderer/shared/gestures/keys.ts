type Keeper = (key: KeyboardEvent) => boolean;

const keepers = new Set<Keeper>();

/** Until it is taken back, keys for which it answers true reach nobody, as if they had not been pressed. */
export function keepKeys(keeps: Keeper): () => void {
  keepers.add(keeps);
  return () => keepers.delete(keeps);
}

/** One that is held down presses a button once. */
export function isKept(key: KeyboardEvent): boolean {
  const isHeld = key.repeat && key.key === 'Enter' && key.target instanceof HTMLButtonElement;
  return isHeld || [...keepers].some((keeps) => keeps(key));
}
