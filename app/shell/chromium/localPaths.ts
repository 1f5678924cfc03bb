import type { Session } from './connection';

/** So many are asked for at once; the page and the other windows go on in between. */
const PART_LENGTH = 250;

/** The paths of the files that the page asks about, in parts. One that has none gets an empty text. */
export async function* localPaths(session: Session): AsyncGenerator<string[]> {
  for (let start = 0, next = askedFiles(session, start); ;) {
    const files = await next;
    if (files.length === 0) return;
    const group = groupOf(start);
    start += PART_LENGTH;
    next = askedFiles(session, start);
    const paths = await Promise.all(files.map((objectId) => localPath(session, objectId)));
    session.post('Runtime.releaseObjectGroup', { objectGroup: group });
    yield paths;
  }
}

async function askedFiles(session: Session, start: number): Promise<(string | undefined)[]> {
  try {
    const list = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
      expression: `__desktop.askedFiles(${start}, ${start + PART_LENGTH})`,
      objectGroup: groupOf(start),
    });
    const { result } = await session.send<{
      result: { enumerable: boolean; value?: { objectId?: string } }[];
    }>('Runtime.getProperties', { objectId: list.result.objectId, ownProperties: true });
    return result.filter(({ enumerable }) => enumerable).map(({ value }) => value?.objectId);
  } catch {
    return [];
  }
}

function groupOf(start: number): string {
  return `askedFiles${start}`;
}

async function localPath(session: Session, objectId: string | undefined): Promise<string> {
  try {
    return (await session.send<{ path: string }>('DOM.getFileInfo', { objectId })).path;
  } catch {
    return '';
  }
}
