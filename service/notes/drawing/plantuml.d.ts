/**
 * Types the engine's drawing function, which answers through callbacks, not a promise.
 */
declare module '@plantuml/core/plantuml.js' {
  export function renderToString(
    lines: string[],
    done: (svg: string) => void,
    fail: (reason: string) => void,
  ): void;
}
