import CodeMirror, { type Mode, type ModeSpec, type ModeSpecOptions } from 'codemirror';

/** In characters. */
const LONGEST_LINE = 10_000;
/** In milliseconds. */
const LONGEST_COLOURING = 20;

/**
 * Colours as the mode `inner` does, but leaves a line plain that is too long or takes too long: its patterns
 * need seconds for some texts of a few thousand characters.
 */
export function defineBoundedMode(name: string, inner: ModeSpec<ModeSpecOptions>): void {
  CodeMirror.defineMode(name, (config): Mode<unknown> => {
    const mode = CodeMirror.getMode(config, inner);
    let lineBegan = 0;
    return {
      ...mode,
      token(stream, state) {
        if (stream.sol()) lineBegan = performance.now();
        const isTooMuch =
          stream.string.length > LONGEST_LINE || performance.now() - lineBegan > LONGEST_COLOURING;
        if (!isTooMuch) return mode.token(stream, state);
        stream.skipToEnd();
        return null;
      },
    };
  });
}
