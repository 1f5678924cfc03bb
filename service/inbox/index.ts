/*
 * Joins the collecting pages and their commands into one part of the service. GET shows the form,
 * and POST hands deliveries a callback that says where the files go.
 */
import type { DeliveryPart } from '../deliveries';
import type { ServiceCore, ServicePart } from '../part';
import { pageRoads } from '../site/visit';
import { requireCollection } from './collection';
import { inboxCommands } from './commands';
import { showInboxPage } from './inboxPage';

/** Collecting folders: anybody who knows a folder's address hands files in on its page. */
export function startInboxes(core: ServiceCore, deliveries: DeliveryPart): ServicePart {
  const roads = pageRoads(core, {
    'GET /inbox/*': showInboxPage,
    'POST /inbox/*': (visit) =>
      deliveries.announce(visit, () => {
        // Looked up anew, since the page may have been opened long before the files are announced.
        const { folder, actor } = requireCollection(core, visit.key);
        return {
          folder,
          actor,
          arrived: (file, sender) => core.store.inboxes.noteSender(file.id, sender),
        };
      }),
  });
  return { whenFrozen: 'closed', commands: inboxCommands, roads };
}
