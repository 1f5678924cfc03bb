export const EMPTY_NOTE = '<p><br></p>';
/** A picture as `writeRichText` writes it: on a line of its own, or within one. */
const PICTURE =
  /<div(?: class="[^"]*")?><div><div class="image-wrap"><img src="(blob:[^"]*)" alt=""><\/div><\/div><\/div>|<img\b[^>]*? src="(blob:[^"]*)"[^>]*>/g;
const EMPTIED_LINE = /<(p|li|td|h\d|blockquote)\b([^>]*)><\/\1>/g;

/**
 * A picture on its way stands in the text of its note under the address of its preview, which means
 * something to this window alone.
 */
export function hasPreviews(content: string): boolean {
  return content.includes(' src="blob:');
}

/** The text as others may have it. */
export function withoutPreviews(content: string): string {
  return replacePreviews(content, () => '') || EMPTY_NOTE;
}

/** Pictures get the address that is answered for their preview's; one without any goes. */
export function replacePreviews(content: string, addressOf: (preview: string) => string): string {
  if (!hasPreviews(content)) return content;
  return content
    .replace(PICTURE, (markup, ofLine?: string, within?: string) => {
      const preview = ofLine ?? within!;
      const address = addressOf(preview);
      const written = address.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
      return address && markup.replace(preview, () => written);
    })
    .replace(EMPTIED_LINE, '<$1$2><br></$1>');
}
