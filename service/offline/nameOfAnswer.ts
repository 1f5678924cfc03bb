/** What a web server calls its answer: by its header, else by the address. */
export function nameOfAnswer(url: URL, disposition = ''): string {
  const [, encoded] = /filename\*\s*=\s*utf-8'[^']*'([^;\s]+)/i.exec(disposition) ?? [];
  const [, quoted, plain] = /filename\s*=\s*(?:"([^"]*)"|([^;]+))/i.exec(disposition) ?? [];
  // Headers arrive as Latin-1, whatever the server meant.
  const given = Buffer.from(quoted ?? plain ?? '', 'latin1').toString();
  const last = url.pathname.split('/').findLast(Boolean);
  return decoded(encoded) || given.trim() || decoded(last) || url.hostname;
}

function decoded(text = ''): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
