/** What a link asks for, by name. All of it comes from outside. */
export type LinkParameters = Record<string, string>;

const key = /^[\w.~-]{1,256}$/;
const forms: Record<string, RegExp> = {
  uin: /^\d{1,20}$/,
  share_key: key,
  shareKey: key,
  pDirKey: key,
  fileId: key,
  sharePwd: /^[^\p{Cc}]{0,128}$/u,
};

/** Reads the query of a link. Refuses keys, ids and passwords that can't be any. */
export function readParameters(query: URLSearchParams): LinkParameters {
  const parameters: LinkParameters = Object.fromEntries(query);
  for (const [name, form] of Object.entries(forms)) {
    const value = parameters[name];
    if (value && !form.test(value)) throw new Error(`the link's ${name} has a wrong form`);
  }
  return parameters;
}

/** The parameters as a log may show them. */
export function describeParameters({ sharePwd, ...shown }: LinkParameters): string {
  return JSON.stringify(sharePwd ? { ...shown, sharePwd: '***' } : shown);
}
