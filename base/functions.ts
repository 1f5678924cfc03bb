/** A function that runs the given one later, with the same arguments. */
export function delay<Arguments extends unknown[]>(
  run: (...args: Arguments) => void,
  milliseconds: number,
): (...args: Arguments) => void {
  return (...args) => {
    setTimeout(() => run(...args), milliseconds);
  };
}

/** Makes the value on the first call and gives the same one ever after. */
export function memorize<Value>(factory: () => Value): () => Value {
  let made: { value: Value } | undefined;
  return () => (made ??= { value: factory() }).value;
}

/** Gives every wait an end: the promise's result, or `otherwise` once the time has passed. */
export function within<Value, Fallback = undefined>(
  promise: Promise<Value>,
  milliseconds: number,
  otherwise = (): Fallback => undefined as Fallback,
): Promise<Value | Fallback> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      try {
        resolve(otherwise());
      } catch (error) {
        reject(error);
      }
    }, milliseconds);
    promise.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
