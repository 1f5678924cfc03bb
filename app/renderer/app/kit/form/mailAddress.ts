const LOCAL_RUN = "[\\w!#$%&'*+/=?^{|}~`-]+";
const LABEL = '\\w(?:[\\w-]*\\w)?';
const MAIL_ADDRESS = new RegExp(`^${LOCAL_RUN}(?:\\.${LOCAL_RUN})*@(?:${LABEL}\\.)+${LABEL}$`);

/**
 * Lists come from address books, tables and letters, each with its own signs between the addresses. Some name
 * whose they are, as in `"Berg, Ben" <ben@example.org>`.
 */
export function splitAddresses(text: string): string[] {
  return text
    .replace(/"([^"]*)"(\s*<)?/g, (_, quoted: string, bracket = '') =>
      // Before another address it is a name.
      !bracket && isMailAddress(quoted) ? ` ${quoted} ` : ` ${bracket}`,
    )
    .split(/[;,；，、\n]+/)
    .flatMap((entry) => {
      const parts = Array.from(entry.matchAll(/<([^<>]*)>|[^\s<]+/g));
      const hasNames = parts.some(([, address]) => address !== undefined);
      return parts
        .filter(([part, address]) => !hasNames || address !== undefined || isMailAddress(part))
        .map(([part, address = part]) => address.trim());
    })
    .filter(Boolean);
}

export function isMailAddress(text: string): boolean {
  return MAIL_ADDRESS.test(text);
}
