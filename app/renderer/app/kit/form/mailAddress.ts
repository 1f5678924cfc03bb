const LOCAL_RUN = "[\\w!#$%&'*+/=?^{|}~`-]+";
const LABEL = '\\w(?:[\\w-]*\\w)?';
const MAIL_ADDRESS = new RegExp(`^${LOCAL_RUN}(?:\\.${LOCAL_RUN})*@(?:${LABEL}\\.)+${LABEL}$`);

/**
 * Lists come from address books, tables and letters, each with its own signs between the addresses. Some name
 * whose they are, as in `"Berg, Ben" <ben@example.org>`.
 */
export function splitAddresses(text: string): string[] {
  return text
    .replace(/"[^"]*"/g, ' ')
    .split(/[;,；，、\n]+/)
    .flatMap((entry) => {
      const named = Array.from(entry.matchAll(/<([^<>]*)>/g), ([, address]) => address!.trim());
      return named.length > 0 ? named : entry.split(/\s+/);
    })
    .filter(Boolean);
}

export function isMailAddress(text: string): boolean {
  return MAIL_ADDRESS.test(text);
}
