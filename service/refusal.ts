import { resultCodes, resultText, type RefusalCode } from '@protocol';

/** The reason why a command is refused as a whole; nothing that it did so far is kept. */
export class Refusal extends Error {
  constructor(
    readonly code: RefusalCode,
    text = resultText(code),
  ) {
    super(text);
  }

  /** What was noted of an earlier one is said again. */
  static again({ retcode, retmsg }: { retcode?: number; retmsg?: string }): Refusal {
    return new Refusal(retcode as RefusalCode, retmsg);
  }
}

/** `most`: what a name may have, such as "30个字符". */
export function nameTooLong(most: string): Refusal {
  return new Refusal(resultCodes.nameTooLong, `名称过长，最多${most}`);
}
