import type { Session } from './connection';

/** Where the files lie that a page has just been given by a drop or a file field. */
export function localPaths(session: Session, count: number): Promise<string[]> {
  return Promise.all(Array.from({ length: count }, (_, index) => localPath(session, index)));
}

async function localPath(session: Session, index: number): Promise<string> {
  try {
    const { result } = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
      expression: `__desktop.file(${index})`,
    });
    const { objectId } = result;
    const { path } = await session.send<{ path: string }>('DOM.getFileInfo', { objectId });
    session.post('Runtime.releaseObject', { objectId });
    return path;
  } catch {
    return '';
  }
}
