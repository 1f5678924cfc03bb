/** The ampersand stays, so entities pass through. */
export function HtmlEncode(text: string): string {
  return text
    .replaceAll('>', '&gt;')
    .replaceAll('<', '&lt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&#39;');
}

/**
 * Not a full inverse: a `&lt;` that was typed passes HtmlEncode unchanged and comes back as `<`.
 */
export function HtmlUnEncode(text: string): string {
  return text
    .replaceAll('&gt;', '>')
    .replaceAll('&lt;', '<')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'");
}

export function HtmlAttributeEncode(text: string): string {
  // Ampersands go first: coded after the others, they would turn `&#61;` into `&amp;#61;`.
  return HtmlEncode(text.replaceAll('&', '&amp;'))
    .replaceAll('=', '&#61;')
    .replaceAll('`', '&#96;');
}
