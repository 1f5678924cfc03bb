/**
 * UTF-8, UTF-16 with its mark, or the older Chinese coding; nothing for what is no text. One that
 * `goesOn` behind the bytes may break off in the middle of a sign.
 */
export function decodeText(bytes: Buffer, goesOn = false): string | undefined {
  for (const coding of codingsOf(bytes)) {
    try {
      return new TextDecoder(coding, { fatal: true }).decode(bytes, { stream: goesOn });
    } catch {
      // The next coding may fit.
    }
  }
  return undefined;
}

function codingsOf(bytes: Buffer): string[] {
  const mark = bytes.length >= 2 ? bytes.readUInt16BE(0) : 0;
  if (mark === 0xfffe) return ['utf-16le'];
  if (mark === 0xfeff) return ['utf-16be'];
  return bytes.includes(0) ? [] : ['utf-8', 'gb18030'];
}
