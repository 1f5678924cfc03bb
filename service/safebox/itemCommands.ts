/*
 * Builds the safebox commands around the ordinary ones for files and folders. A request that needs
 * a token goes through `open`, which checks the token shown, issues a new one and makes a context
 * that carries it; the ordinary code then works with that context, and the new token goes back
 * beside its answer. Moving in and asking for the status need no token, and a refresh only trades
 * one for another.
 */
import { resultCodes } from '@protocol';
import { requireFolder, withoutToken } from '../commands/access';
import { stepsOf, type CommandContext, type Commands } from '../commands/command';
import { fileCommands } from '../commands/files';
import { folderCommands, MERGE_INTO_EXISTING } from '../commands/folders';
import { readListings } from '../commands/listing';
import { moveItems } from '../commands/moveItems';
import type { ServicePart } from '../part';
import { Refusal } from '../refusal';
import type { Steps } from '../store/commits';
import type { Safeboxes } from './safeboxes';
import type { SafeTokens } from './safeTokens';

/**
 * The commands on a safebox's items. Most are an ordinary one with a token around it; `addresses`
 * are the ordinary ones that give the addresses of files.
 */
export function itemCommands(
  safeboxes: Safeboxes,
  tokens: SafeTokens,
  addresses: Commands,
): Required<Pick<ServicePart, 'commands' | 'slowCommands'>> {
  /** The context that may work in the safebox, and the fresh token for the answer. */
  function open(context: CommandContext, safeToken: string | undefined) {
    // The check has to come before `issue`, or a token would go to whoever asks for one.
    if (!tokens.holds(context.caller, safeToken)) throw new Refusal(resultCodes.safeTokenEnded);
    const safe_token = tokens.issue(context.caller);
    // The proof is replaced, not extended: inside, only the fresh token speaks for the caller, and
    // a share key sent along plays no part.
    const caller = { ...context.caller, proof: { safeToken: safe_token } };
    return { opened: { ...context, caller }, safe_token };
  }

  function behindToken<Request extends object, Answer extends object>(
    ordinary: (context: CommandContext, request: Request) => Answer | Steps<Answer>,
  ) {
    // As a generator it does nothing until its first step is taken, and that step checks the token
    // before the ordinary command is called. `stepsOf` lets that command answer at once or in
    // steps.
    return function* (
      context: CommandContext,
      request: { safe_req?: Request; safe_token?: string },
    ) {
      const { opened, safe_token } = open(context, request.safe_token);
      const inner = request.safe_req ?? ({} as Request);
      return { safe_rsp: yield* stepsOf(() => ordinary(opened, inner)), safe_token };
    };
  }

  return {
    commands: {
      SafeBoxFileBatchDownload: behindToken(addresses.DiskFileBatchDownload!),
      SafeBoxFilePackDownload: behindToken(addresses.DiskFilePackageDownload!),
      SafeBoxFileDocPreview: behindToken(addresses.DiskFileDocDownloadAbs!),
      SafeBoxDirFileBatchDel: behindToken(fileCommands.DiskDirFileBatchDelete),
      SafeBoxDirFileBatchMove: behindToken(fileCommands.DiskDirFileBatchMove),
      SafeBoxFileRename: behindToken(fileCommands.DiskFileRename),
      SafeBoxDirAttrModify: behindToken(folderCommands.DiskDirAttrModify!),

      // This request has its fields beside the token, so they are wrapped first. The default
      // stands before the spread: a `file_exist_option` in the request wins over it.
      SafeBoxDirCreate: (context, { safe_token, ...folder }) =>
        behindToken(folderCommands.DiskDirCreate!)(context, {
          safe_req: { file_exist_option: MERGE_INTO_EXISTING, ...folder },
          safe_token,
        }),

      *SafeBoxDirPathGet(context, request) {
        const { opened, safe_token } = open(context, request.safe_token);
        const path = yield* stepsOf(() => folderCommands.LibDirPathGet!(opened, request));
        return { ...path, safe_token };
      },

      // The target is the top folder of the caller's own safebox, whatever folder the request
      // names.
      SafeBoxMoveIn(context, request) {
        const top = context.store.folders.byId(safeboxes.spaceOf(context.caller.uin).top_folder)!;
        return moveItems(withoutToken(context), request, top.key, { from: context.drive });
      },

      *SafeBoxMoveOut(context, { safe_req: items = {}, safe_token: shown }) {
        const { opened, safe_token } = open(context, shown);
        const target = requireFolder(opened, 'add', items.dst_pdir_key);
        // The right to add is not enough: a folder of the safebox itself passes the line above and
        // is refused here.
        if (target.space !== context.drive) throw new Refusal(resultCodes.otherSpace);
        const from = safeboxes.require(context.caller.uin).space;
        return { safe_rsp: yield* moveItems(opened, items, target.key, { from }), safe_token };
      },

      SafeBoxRefreshToken({ caller }, { local_safe_token }) {
        if (!tokens.holds(caller, local_safe_token)) throw new Refusal(resultCodes.safeTokenEnded);
        return { refresh_safe_token: tokens.issueToUser(caller) };
      },

      SafeBoxCheckStatus({ store, caller }) {
        const space = safeboxes.spaceOf(caller.uin);
        return {
          pwd_retry_cnt: safeboxes.triesLeft(caller.uin),
          safe_box_pdirkey: space.root_key,
          safe_box_dirkey: store.folders.byId(space.top_folder)!.key,
        };
      },
    },

    slowCommands: {
      async SafeBoxDirBatchList(context, request) {
        const { opened, safe_token } = open(context, request.safe_token);
        // The mark is taken before the listings are awaited. A change made meanwhile then counts
        // as later than the mark, and isn't missed.
        const change_mark = context.store.changes.markOf(
          safeboxes.require(context.caller.uin).space,
        );
        const dir_list = await readListings(opened, request.safe_req?.dir_list ?? []);
        return { safe_rsp: { dir_list }, safe_token, change_mark };
      },
    },
  };
}
