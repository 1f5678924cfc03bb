const LOCAL_RUN = "[\\w!#$%&'*+/=?^{|}~`-]+";
const LABEL = '\\w(?:[\\w-]*\\w)?';
const MAIL_ADDRESS = new RegExp(`^${LOCAL_RUN}(?:\\.${LOCAL_RUN})*@(?:${LABEL}\\.)+${LABEL}$`);

export function isMailAddress(text: string): boolean {
  return MAIL_ADDRESS.test(text);
}
