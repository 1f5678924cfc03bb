/**
 * Web links are fetched here, and torrents by `aria2c`. That program is bound to the loopback address and
 * knows trackers, web seeds and peers only as ports of `TorrentRelay`, which carries each connection on by
 * `core.outside`: so the rule for hosts holds for it, too. It writes files under their numbers, and
 * `placeEntries` gives them their names in the drive.
 */
import { join } from 'node:path';
import { resultCodes, type TaskInfo, type TorrentFile } from '@protocol';
import { requireFolder } from '../commands/access';
import type { Actor, CommandContext } from '../commands/command';
import { pathText } from '../commands/items';
import type { ServiceCore, ServicePart } from '../part';
import { Refusal } from '../refusal';
import { newKey } from '../store/keys';
import { fittedName } from '../store/names';
import type { TaskRecord } from '../tasks';
import { fetchLink } from './fetchLink';
import { fetchTorrent } from './fetchTorrent';
import { nameOfAnswer } from './nameOfAnswer';
import type { Fetched, Fetching, LinkOrder, Order, TorrentOrder } from './orders';
import type { Torrent } from './readTorrent';
import { resolveMagnet } from './resolveMagnet';
import { checkSources } from './torrentRelay';
import { TorrentShelf } from './torrentShelf';

/**
 * Everything else is reported as 0; a failed task is told from a running one by its `retcode` and
 * `retmsg`.
 */
const FINISHED = 1;

/** Fetches web links and torrents into the drive. */
export function startOffline(core: ServiceCore): ServicePart {
  const shelfFolder = join(core.dataFolder, 'torrents');
  const shelf = new TorrentShelf(shelfFolder);
  const tasks = core.tasks.define<Order, Fetched>('offline', {
    parallel: 8,
    givesWay: { least: 1 << 20, within: 30_000 },
    async run(task) {
      const { input } = task;
      if (input.kind === 'link') return fetchLink(core, task as Fetching<LinkOrder>);
      // The order holds only the key of the torrent, so each run takes the content from the shelf
      // again.
      const torrent = await shelf.take(input.torrent);
      await fetchTorrent(core, task as Fetching<TorrentOrder>, torrent);
    },
  });
  // The task is started and its answer kept within one commit, so that the two belong together.
  // Clients get the number as text, and the commands below turn it back.
  const start = (context: CommandContext, order: Order) =>
    core.store.commits.run(() => {
      const answer = { task_id: String(tasks.start(context.caller, order)) };
      context.keepAnswer(answer);
      return answer;
    });

  return {
    whenFrozen: 'closed',
    slowCommands: {
      async OdAddBtTorrentFile({ caller }, { torrent_data: data = '' }) {
        const bytes = Buffer.from(data, 'hex');
        // Whatever goes wrong while reading becomes one refusal; a torrent that can be read but
        // has unsafe paths comes back as a value and gets its own code.
        const torrent = await core.readers.read(caller.uin, 'torrent', bytes).catch(() => {
          throw new Refusal(resultCodes.torrentUnreadable);
        });
        if (torrent === 'unsafe') throw new Refusal(resultCodes.torrentPathUnsafe);
        // Comes before the shelf, so that a torrent refused here is not stored.
        checkSources(torrent);
        return offer(torrent, await shelf.put(torrent));
      },

      async OdAddBtTask(context, request) {
        const { torrent_hex: key = '', pdir_key: folderKey, dir_name: name } = request;
        const torrent = await shelf.take(key);
        const files = (request.file_list ?? []).map((file) => file.torrent_index ?? -1);
        // A missing index has become -1, which finds no file, just like one past the end; a single
        // such entry refuses the whole request.
        if (files.length === 0 || !files.every((index) => torrent.files[index]))
          throw new Refusal(resultCodes.badRequest);
        // Checked now so that the client hears of it at once, though the task checks it again when
        // it runs.
        if (!request.is_default_dir) requireFolder(context, 'add', folderKey);
        const newFolder = fittedName(name || torrent.name);
        // The names must follow the spread: `orderOf` calls the order after its first file, but
        // here the task bears the name of its folder.
        await start(context, {
          ...orderOf(torrent, key, files),
          name: newFolder,
          newFolder,
          folderKey: request.is_default_dir ? undefined : folderKey,
        });
        return {};
      },

      async OdAddUrlTask(context, { url = '' }) {
        const link = url.trim();
        // Read as one address, they would lead to something that nobody asked for.
        if (/[\r\n]\s*(https?|magnet):/i.test(link))
          throw new Refusal(resultCodes.linkNotSupported, '一次只能添加一个链接');
        // `taskInfo` parses the address again for the list of tasks, so one that can't be parsed
        // must not get into an order.
        if (/^https?:/i.test(link) && URL.canParse(link))
          return start(context, { kind: 'link', url: link });
        // Also reached by web addresses that can't be parsed.
        if (!/^magnet:/i.test(link)) throw new Refusal(resultCodes.linkNotSupported);
        const torrent = await resolveMagnet(core, context.caller.uin, link, shelfFolder);
        const key = await shelf.put(torrent);
        const offered = offer(torrent, key);
        // With several files the client has to choose first, and comes back with the key through
        // `OdAddBtTask`. `offer` refuses an empty list, so exactly one file is left below, and it
        // gets no new folder.
        if (offered.file_list.length > 1) return offered;
        // The one file need not have index 0, as padding before it is left out of the offer.
        const files = offered.file_list.map((file) => file.torrent_index!);
        return start(context, orderOf(torrent, key, files));
      },
    },

    commands: {
      OdGetTaskList: (context) => ({
        task_list: tasks.list(context.caller).map((task) => taskInfo(context, task)),
      }),

      OdDelTaskItem({ caller }, { task_id: ids = [] }) {
        for (const id of ids) tasks.forget(caller, Number(id));
        return {};
      },

      OdContinueTask({ caller }, { sub_task_list: ids = [] }) {
        for (const id of ids) tasks.retry(caller, Number(id));
        return {};
      },
    },

    // Nobody waits for the tidying, and a failure is only logged: the torrents then stay until a
    // later call.
    tidy: () =>
      void shelf.tidy().catch((error: Error) => core.log(`Old torrents stay: ${error.stack}`)),
  };
}

/** What a client lets its user choose from. */
function offer(torrent: Torrent, key: string) {
  // The index is the place among all files of the torrent, padding included. If the second of
  // three is padding, the client sees 0 and 2, and `OdAddBtTask` finds the right files by them.
  const files = torrent.files.flatMap(({ names, size, isPadding }, index): TorrentFile[] => {
    const path = { filename: names.at(-1), file_path: names.join('/') };
    return isPadding ? [] : [{ torrent_index: index, filesize: size, ...path }];
  });
  // A torrent of nothing but padding leaves nothing to choose.
  if (files.length === 0) throw new Refusal(resultCodes.torrentUnreadable);
  return { torrent_hex: key, dir_name: torrent.name, file_list: files };
}

function orderOf(torrent: Torrent, key: string, chosen: number[]): TorrentOrder {
  // A file chosen twice would be counted and placed twice: [2, 2, 0] becomes [2, 0].
  const files = [...new Set(chosen)];
  return {
    kind: 'torrent',
    torrent: key,
    name: torrent.files[files[0]]?.names.at(-1) ?? torrent.name,
    size: files.reduce((sum, index) => sum + torrent.files[index].size, 0),
    files,
    batch: newKey(),
  };
}

/**
 * Turns a stored task into what clients show. The place in the drive is told only if there is a
 * result and its folder can still be found.
 */
function taskInfo(actor: Actor, task: TaskRecord<Order, Fetched>): TaskInfo {
  const { input, state } = task;
  const { content, result } = state ?? {};
  const isLink = input.kind === 'link';
  const folder = result && actor.store.folders.byKey(result.folderKey);
  // A link has size 0 until the host has told one or the download is complete; that of a torrent
  // is known from its order.
  const size = (isLink ? content?.size : input.size) ?? 0;
  // Before the first answer of a host, the name of a link is derived from its address alone. A
  // finished task shows its full size as the current one, whatever progress was counted last.
  return {
    task_id: String(task.id),
    task_name: isLink
      ? (content?.name ?? fittedName(nameOfAnswer(new URL(input.url))))
      : input.name,
    task_size: size,
    current_size: task.status === 'done' ? size : task.progress,
    task_status: task.status === 'done' ? FINISHED : 0,
    create_time: task.created,
    ...(task.status === 'failed' && { retcode: task.retcode, retmsg: task.retmsg }),
    ...(folder && {
      dir_path: pathText(actor, folder.id),
      pdir_key: folder.key,
      file_id: result.fileKey,
    }),
  };
}
