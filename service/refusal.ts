import { resultText } from '@protocol';

/** The reason why a command is refused as a whole; nothing that it did so far is kept. */
export class Refusal extends Error {
  constructor(
    readonly code: number,
    text = resultText(code),
  ) {
    super(text);
  }
}
