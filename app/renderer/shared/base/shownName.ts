/**
 * A name as it may be put before the user: characters that turn the text round or can't be seen
 * become a visible mark, and a tab or a run of blanks becomes one blank. Joiners and variation selectors stay, for
 * emoji and scripts need them.
 */
export function shownName(name: string): string {
  return name.replace(unseen, '\ufffd').replace(/\s{2,}|\t/g, ' ');
}

/**
 * The ending with its dot, which tells what a file is; empty where there is none. Blanks and dots
 * behind it belong to it, since some systems drop them.
 */
export function nameEnding(name: string): string {
  return /(?<=.)\.[^.\s\p{Script=Han}]{1,16}[.\s]*$/u.exec(name)?.[0] ?? '';
}

const unseen =
  /(?!\t|\p{Join_Control}|\p{Variation_Selector}|[\u{e0020}-\u{e007f}])[\p{Cc}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}\u2800]/gu;
