/*
 * Serves those who hold a link's key: they view and list its items, download them, save them and
 * look into archives. Handlers that open a link first turn the key into a share and a guest
 * context, by one of three helpers that differ in how they treat the password, and then read the
 * items through that guest. `takeBy` changes the guest further before content is handed out or
 * saved. Short lookups run inside `commits.run` in the slow commands, while long listings go on in
 * turns outside it.
 */
import { resultCodes, type DirItem, type ZyvoShareDirListMsgRsp } from '@protocol';
import { LISTING_TASK, Listings } from '../archives/listings';
import { findFile, requireFile, requireFolder, sizer } from '../commands/access';
import type { CommandContext } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { dirItem, fileItem, fileItems } from '../commands/items';
import { readInTurns } from '../commands/longAnswer';
import type { ServiceCore, ServicePart } from '../part';
import { Refusal } from '../refusal';
import type { Share } from '../store/shares';
import type { Steps } from '../store/commits';
import { downloadItem } from '../transfer/commands';
import { clippedItems } from './clipboard';
import { requireUse } from './linkLevels';
import type { Saving } from './saving';
import { sharedItems, type SharedItems } from './sharedItems';
import { taking, through, type ShareGate } from './shareGate';

const LONGEST_PAGE = 500;

/** What those who were given a link do with it. */
export function guestCommands(core: ServiceCore, gate: ShareGate, saving: Saving): ServicePart {
  const archives = new Listings(core);

  // The results of the two gate calls are not used, so a refusal can only come as a throw. The
  // password has to be checked before `admit`, or a wrong one would let the visitor in first.
  function byPassword(context: CommandContext, key?: string, password?: string) {
    const share = gate.find(key);
    gate.checkPassword(share, { uin: context.account.uin, network: context.network }, password);
    gate.admit(context, share);
    return { share, guest: through(context, share) };
  }

  // For requests that bring no password: the gate must know the user already. Someone who is still
  // inside is not admitted again, so paging through a folder doesn't repeat the admission.
  function asKnown(context: CommandContext, key?: string) {
    const share = gate.find(key);
    if (!gate.knows(share, context.account.uin)) {
      throw new Refusal(resultCodes.wrongSharePassword, '请先输入访问密码');
    }
    if (!gate.isInside(share, context.account.uin)) gate.admit(context, share);
    return { share, guest: through(context, share) };
  }

  /** Long transfers go on with the password that they began with. Who has given the new one needs no other. */
  function asKnownOrByPassword(context: CommandContext, key?: string, password?: string) {
    const share = gate.find(key);
    const { uin } = context.account;
    // A known user skips the password check, even when the request carries an outdated password.
    // Unlike `asKnown`, this admits on every call.
    if (!gate.knows(share, uin))
      gate.checkPassword(share, { uin, network: context.network }, password);
    gate.admit(context, share);
    return { share, guest: through(context, share) };
  }

  function findArchive(
    context: CommandContext,
    link: { share_key?: string; pwd?: string },
    id = '',
  ) {
    // Finds the link and the file in one run on the store. The archive itself is read later by the
    // callers, after this has ended.
    return context.store.commits.run(() =>
      requireFile(byPassword(context, link.share_key, link.pwd).guest, 'read', id),
    );
  }

  // The maker's account has to exist, since the result of `byUin` is used unchecked.
  const sharerOf = ({ key, maker }: Share) => ({
    share_key: key,
    share_nick_name: core.store.accounts.byUin(maker)!.nickname,
  });

  return {
    commands: {
      ZyvoShareView(context, { share_key, share_pwd }) {
        const share = gate.find(share_key);
        const isOwn = share.maker === context.account.uin;
        // Answers with the sharer's name and a request for the password. It returns before
        // `byPassword`, so asking without a password neither counts as a guess nor admits anyone.
        if (share.sealed_password && !share_pwd && !isOwn) {
          return { ...sharerOf(share), need_pwd: true };
        }
        const { guest } = byPassword(context, share_key, share_pwd);
        requireUse(share, 'view');
        const { dir_list, file_list } = recordsOf(guest, sharedItems(guest, share));
        return {
          ...sharerOf(share),
          pwd: gate.passwords.of(share),
          file_list: [...dir_list, ...file_list],
          is_share_owner: isOwn,
        };
      },

      ClipBoardView(context, { trans_key }) {
        // The user's own clipboard comes first. A key that isn't there gives undefined and is
        // tried as a link's key, but a clipping whose items are all gone throws `fileGone` and
        // doesn't get that far.
        const own = clippedItems(context, trans_key);
        if (own) return recordsOf(context, own);
        const { share, guest } = asKnown(context, trans_key);
        requireUse(share, 'view');
        return {
          ...recordsOf(guest, sharedItems(guest, share)),
          is_zyvo_share: true,
          file_owner: share.maker,
          pwd: gate.passwords.of(share),
          share_key: share.key,
        };
      },

      *ZyvoShareBatchDownload(context, request) {
        const { share_key, pwd } = request;
        const { share, guest } = takeBy(asKnownOrByPassword(context, share_key, pwd));
        const file_list = yield* mapInSteps(request.file_list, ({ file_id }) =>
          downloadItem(guest, guest.keys, requireFile(guest, 'read', file_id), false),
        );
        // Counts one download for the whole request, however many files it names. A file that is
        // refused throws earlier and leaves the request uncounted.
        gate.countDownload(guest, share);
        return { file_list };
      },

      ZyvoSharePartDownload(context, request) {
        const { share, guest } = takeBy(asKnown(context, request.share_key));
        // Takes the first file of the list and ignores others. A missing one is refused before the
        // download is counted.
        const file = requireFile(guest, 'read', request.file_list?.[0]?.file_id);
        gate.countDownload(guest, share);
        const item = downloadItem(guest, guest.keys, file, false);
        // The play address differs from the download address in its path alone: `/download?x`
        // becomes `/play?x`, with the same query.
        const address = item.download_url!.replace('/download?', '/play?');
        return {
          ...item,
          cloud_play_retcode: resultCodes.done,
          cloud_play_url: address,
          https_cloud_play_url: address,
          watermark: core.store.teams.linkWatermark(share.space, share.maker),
        };
      },

      *ZyvoSharePartSaveData(context, request) {
        const { share, guest } = takeBy(byPassword(context, request.share_key, request.pwd));
        return { save_session_key: yield* saving.start(guest, share, request.dst_pdir_key) };
      },

      ZyvoShareGetRecord(context, { share_key = '' }) {
        const { shares } = context.store;
        const share = shares.byKey(share_key);
        // An unknown link or a user without a copy gives no key, and the answer then has no file.
        // The copy is looked up with the caller's own context, not a guest's, because it doesn't
        // lie in the link.
        const key = share && shares.guest(share.id, context.account.uin)?.copy;
        const copy = findFile(context, 'read', key ?? undefined);
        return { file: copy && fileItem(context, copy) };
      },
    },

    slowCommands: {
      async ZyvoShareDirList(context, { share_key, dir_key, start = 0, count, is_whole }) {
        const { share, guest } = await context.store.commits.run(() => {
          const known = asKnown(context, share_key);
          // Refuses a folder outside the link before the long reading begins. The folder is looked
          // up again below, through the reader that fetches the pages.
          requireFolder(known.guest, 'read', dir_key);
          return known;
        });
        // A missing or zero count becomes 500, and 800 is cut to 500. For a whole listing the end
        // is Infinity, so `finish_flag` alone stops the loop: with 1200 items it reads from 0, 500
        // and 1000, and then 1500 >= 1200 ends it.
        const length = is_whole ? Infinity : Math.min(count || LONGEST_PAGE, LONGEST_PAGE);
        return readInTurns(guest, function* (reader) {
          const folder = requireFolder(reader, 'read', dir_key);
          const answer: Required<ZyvoShareDirListMsgRsp> = {
            dir_list: [],
            file_list: [],
            finish_flag: false,
          };
          for (let next = start; next < start + length && !answer.finish_flag;) {
            const page = sharedItems(reader, share, folder, next, LONGEST_PAGE);
            const { dir_list, file_list } = recordsOf(reader, page);
            // Must come before the records are pushed, while their places still match the folders
            // of this page.
            if (is_whole) yield* addSizes(reader, page, dir_list);
            answer.dir_list.push(...dir_list);
            answer.file_list.push(...file_list);
            next += LONGEST_PAGE;
            answer.finish_flag = next >= page.total;
            yield;
          }
          return answer;
        });
      },

      ZyvoShareSaveProgressQuery: async ({ caller }, { save_session_key }) => ({
        status: await saving.progress(caller, save_session_key),
      }),

      async ZyvoShareCompressedFileListGet(context, request) {
        const { file_id } = request.file_preview_compressed_file_list_get_msgreq ?? {};
        const listing = await archives.list(
          context.caller.uin,
          await findArchive(context, request, file_id),
        );
        return { file_preview_compressed_file_list_get_msgrsp: listing };
      },

      async ZyvoShareCompressedFileProgressQuery(context, request) {
        const wanted = request.file_preview_compressed_file_progress_query_msgreq;
        // A request without its inner message is refused here too, so `wanted` is present below.
        if (wanted?.task_id !== LISTING_TASK) throw new Refusal(resultCodes.archiveTaskGone);
        const progress = await archives.progress(
          context.caller.uin,
          await findArchive(context, request, wanted.file_id),
        );
        return { file_preview_compressed_file_progress_query_msgrsp: progress };
      },
    },
  };
}

/**
 * Keeps the share as it is and replaces the guest, so callers can still count or save against the
 * same share.
 */
function takeBy({ share, guest }: { share: Share; guest: CommandContext }) {
  return { share, guest: taking(guest, share) };
}

/** Who downloads a tree sees by them whether it has changed meanwhile. */
function* addSizes(guest: CommandContext, { folders }: SharedItems, records: DirItem[]): Steps {
  const sizeBelow = sizer(guest);
  for (const [place, folder] of folders.entries()) {
    // Writes into the records that the caller holds. `records` must have the order and length of
    // `folders`, which `recordsOf` ensures by mapping one to one.
    records[place].dir_detail_info = { total_file_size: sizeBelow(folder).bytes };
    yield;
  }
}

function recordsOf(guest: CommandContext, { folders, files }: SharedItems) {
  return {
    dir_list: folders.map((folder) => dirItem(guest, folder)),
    file_list: fileItems(guest, files),
  };
}
