/** Loads classic scripts into the page, each once. */
export const lazyload = {
  /** Calls back when all are there. A script that fails may be asked for again. */
  js(addresses: string | string[], loaded: () => void): void {
    Promise.all([addresses].flat().map(loadScript)).then(loaded, (error: unknown) =>
      console.error(error),
    );
  },
};

const scripts = new Map<string, Promise<void>>();

function loadScript(address: string): Promise<void> {
  const known = scripts.get(address);
  if (known) return known;
  const loading = new Promise<void>((resolve, reject) => {
    const script = document.createElement('script');
    script.src = address;
    script.onload = () => resolve();
    script.onerror = () => {
      scripts.delete(address);
      script.remove();
      reject(new Error(`script not loaded: ${address}`));
    };
    document.head.append(script);
  });
  scripts.set(address, loading);
  return loading;
}
