import type { Session } from './connection';

/** So many are asked for at once; the page and the other windows go on in between. */
const PART_LENGTH = 250;
const OBJECT_GROUP = 'heldFiles';

/** The paths of the files that the page holds back, in parts. One that has none gets an empty text. */
export async function* localPaths(session: Session): AsyncGenerator<string[]> {
  for (let start = 0; ; start += PART_LENGTH) {
    const files = await heldFiles(session, start).catch(() => []);
    if (files.length === 0) return;
    const paths = await Promise.all(files.map((objectId) => localPath(session, objectId)));
    session.post('Runtime.releaseObjectGroup', { objectGroup: OBJECT_GROUP });
    yield paths;
  }
}

async function heldFiles(session: Session, start: number): Promise<(string | undefined)[]> {
  const list = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `__desktop.files(${start}, ${start + PART_LENGTH})`,
    objectGroup: OBJECT_GROUP,
  });
  const { result } = await session.send<{
    result: { enumerable: boolean; value?: { objectId?: string } }[];
  }>('Runtime.getProperties', { objectId: list.result.objectId, ownProperties: true });
  return result.filter(({ enumerable }) => enumerable).map(({ value }) => value?.objectId);
}

async function localPath(session: Session, objectId: string | undefined): Promise<string> {
  try {
    return (await session.send<{ path: string }>('DOM.getFileInfo', { objectId })).path;
  } catch {
    return '';
  }
}
