import { HtmlEncode, HtmlUnEncode } from '@shared/base/escapeHelpers';

/** The few characters that a stored Markdown text keeps as entities. The ampersand is never coded. */
export function encodeEntities(text: string): string {
  return text
    .replaceAll("'", '&apos;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('?', '&#63;')
    .replaceAll('$', '&#36;');
}

export function storedMarkdown(typed: string): string {
  return encodeEntities(HtmlEncode(typed));
}

/** The text as it was typed. "&amp;" stays, for no ampersand was ever coded. */
export function typedMarkdown(stored: string): string {
  return HtmlUnEncode(stored)
    .replaceAll('&apos;', "'")
    .replaceAll('&#63;', '?')
    .replaceAll('&#36;', '$');
}
