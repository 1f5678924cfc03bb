const LOCAL_RUN = "[\\w!#$%&'*+/=?^{|}~`-]+";
const LABEL = '\\w(?:[\\w-]*\\w)?';
const MAIL_ADDRESS = new RegExp(`^${LOCAL_RUN}(?:\\.${LOCAL_RUN})*@(?:${LABEL}\\.)+${LABEL}$`);

/** Lists come from address books, tables and letters, each with its own signs between the addresses. */
export function splitAddresses(text: string): string[] {
  return text.split(/[\s;,；，、]+/).filter(Boolean);
}

export function isMailAddress(text: string): boolean {
  return MAIL_ADDRESS.test(text);
}
