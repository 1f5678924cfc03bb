/** The ampersand stays, so entities pass through. */
export function HtmlEncode(text: string): string {
  return text
    .replaceAll('>', '&gt;')
    .replaceAll('<', '&lt;')
    .replaceAll('"', '&quot;')
    .replaceAll("'", '&#39;');
}

/**
 * `&amp;` stays as it is, matching HtmlEncode, which leaves the ampersand alone.
 */
export function HtmlUnEncode(text: string): string {
  return text
    .replaceAll('&gt;', '>')
    .replaceAll('&lt;', '<')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'");
}

/**
 * The ampersand must go first: after HtmlEncode it would break the entities just written, turning
 * `&lt;` into `&amp;lt;`.
 */
export function HtmlAttributeEncode(text: string): string {
  return HtmlEncode(text.replaceAll('&', '&amp;'))
    .replaceAll('=', '&#61;')
    .replaceAll('`', '&#96;');
}

/**
 * encodeURIComponent leaves these six signs as they are, so they are added by hand.
 */
export function UriComponentEncode(text: string): string {
  return encodeURIComponent(text).replace(/[~!*()']/g, (sign) => `%${hexOf(sign)}`);
}

/** What can't have been encoded stays as it is. */
export function decodeComponent(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Whether the address is a path, or lies below one of the domains. */
export function VaildURL(address: string, domains: readonly string[]): boolean {
  // The host must be followed by a slash or the end, so an address with a port or user name yields
  // none and can't count as own by its domain.
  const host = /^(?:https?:\/\/)?([\w.-]+)(?:$|[/\\])/i.exec(address)?.[1]?.toLowerCase();
  const isOwn = domains.some((domain) => host?.endsWith(`.${domain}`));
  return isOwn || /^\w[\w/.%-]+$|^[/\\][^/\\]/.test(address);
}

/**
 * Besides the markup signs this codes control characters and \x80 to \xff: `é` becomes `&#233;`,
 * while `中` stays.
 */
export function escHtmlEp(text: string): string {
  return text.replace(/[&'"<>/\\-]|[^ -\x7f\u0100-\uffff]/g, entityOf);
}

/** Line ends and blanks show as they were typed. */
export function escHtml(text: string): string {
  // Line feed and carriage return must stay uncoded for the `<BR>` step; a tab becomes `&#9;`.
  const isCoded = (sign: string) => sign >= '\x1f' || (sign <= '\f' && sign !== '\n');
  return text
    .replace(/[^ ]/g, (sign) => (isCoded(sign) ? escHtmlEp(sign) : sign))
    .replace(/\r\n|\n|\r/g, '<BR>')
    .replaceAll(' ', '&nbsp;');
}

/**
 * Backslashes are doubled first, because the later steps write backslashes of their own.
 */
export function escScript(text: string): string {
  return text
    .replace(/[\\"']/g, '\\$&')
    .replaceAll('%', '\\x25')
    .replaceAll('\n', '\\n')
    .replaceAll('\r', '\\r')
    .replaceAll('\x01', '\\x01');
}

/**
 * Works by UTF-16 unit in the style of the old `escape`, so decodeURIComponent can't read
 * `%u4E2D`.
 */
export function escUrl(text: string): string {
  return text.replace(/[^\w@*./-]/g, (sign) =>
    sign > '\xff' ? `%u${hexOf(sign).padStart(4, '0')}` : `%${hexOf(sign)}`,
  );
}

export function escRegexp(text: string): string {
  return text.replace(/[\\^$*+?{}.()[\]]/g, '\\$&');
}

/**
 * The innermost language is escaped first: `'-` becomes `\'-`, then `%5C%27-`, then `%5C%27&#45;`.
 */
export function escHrefScript(text: string): string {
  return escHtmlEp(escUrl(escScript(text)));
}

function entityOf(sign: string): string {
  return `&#${sign.charCodeAt(0)};`;
}

function hexOf(sign: string): string {
  return sign.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0');
}
