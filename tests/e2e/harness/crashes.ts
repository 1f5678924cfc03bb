import type { Page } from 'playwright-core';
import { processesOf } from './endLeftovers';
import type { OpenDrive } from './forTest';

/** Ends every process of the client at once, and starts it again. */
export async function crash(drive: OpenDrive): Promise<OpenDrive> {
  // One of them may have started another meanwhile.
  for (let pids; (pids = await processesOf(drive.dataFolder)).length > 0;) {
    for (const pid of pids) {
      try {
        process.kill(pid, 'SIGKILL');
      } catch {
        // It went with its parent.
      }
    }
  }
  await drive.client.ended;
  return drive.restart();
}

/** What would be restored if the client died now. */
export function recordedStates(page: Page): Promise<Record<string, string>> {
  return page.evaluate(`(async () => {
    const answer = (request) => new Promise((resolve) => (request.onsuccess = () => resolve(request.result)));
    const found = (await indexedDB.databases()).find(({ name }) => name.includes('taskrecord'));
    if (!found) return {};
    const database = await answer(indexedDB.open(found.name));
    const rows = await answer(database.transaction('tasks').objectStore('tasks').getAll());
    database.close();
    return Object.fromEntries(rows.map((row) => [row.name_, row.saveState_]));
  })()`);
}
