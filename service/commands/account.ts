/*
 * Answers commands about the caller's own account: its space and limits, its settings, its notices
 * and the tickets for signing in elsewhere. Each handler builds its answer from the request's
 * context and the store, and several add optional parts only when a flag in the request asks for
 * them. Where a request names an openid, it is compared with the account's before anything else
 * happens. Limits, allowances and membership are constants, the same for every account.
 */
import { resultCodes, type DiskUserInfoGetMsgRsp } from '@protocol';
import { Refusal } from '../refusal';
import { findFolder, withoutToken } from './access';
import type { CommandContext, Commands } from './command';
import {
  DEEPEST_FOLDER,
  LARGEST_FILE,
  MOST_ITEMS,
  MOST_ITEMS_IN_FOLDER,
  MOST_ITEMS_IN_SPACE,
  MOST_SETTINGS,
  RECYCLE_BIN_DAYS,
} from './limits';
import { newTicket } from '../store/keys';
import { LONGEST_NAME } from '../store/names';
import { SPACE_USED_UP } from '../store/serviceNotices';

const UPLOAD_PER_DAY = 1024 ** 4;
const HIGH_SPEED_BYTES = 1024 ** 4;
const JUMP_TICKET_LIFETIME = 5 * 60 * 1000;
const TOLLI_KEY_TYPE = 1002;

/**
 * The handlers use constants that are declared further down. That works because they are read when
 * a command runs, after the whole module has been evaluated; using them directly in this object
 * would throw while loading.
 */
export const accountCommands: Commands = {
  DiskUserInfoGet(context, request) {
    const { account, store } = context;
    const space = store.spaces.driveOf(account.uin);
    // Taken before the next call ends the first sign-in, so that this answer can still report a
    // new user.
    const isFirstSignIn = account.first_sign_in_ended === 0;
    store.accounts.endFirstSignIn(account.uin);
    return {
      ...limits,
      server_time: context.now(),
      user_ctime: account.created,
      user_mtime: account.created,
      index_number: space.folders + space.files,
      dir_total: space.folders,
      file_total: space.files,
      used_space: store.spaces.usedBy(account.uin),
      total_space: account.total_space,
      root_dir_key: space.root_key,
      main_dir_key: store.folders.byId(space.top_folder)!.key,
      uin: account.uin,
      nick_name: account.nickname,
      is_new_user: isFirstSignIn,
      is_pwd_open: account.independent_password !== null,
      is_keshdisk_pwd_open: account.independent_password !== null,
      is_keshdisk_pwd_entry_visible: true,
      is_zyvo_keshdisk_user: true,
      terminal_info: terminalInfo,
      vip_terminal_info: terminalInfo,
      keshdisk_flow_info: request.is_get_upload_flow_flag ? uploadFlow : undefined,
      high_speed_flow_info: request.is_get_high_speed_flow_info ? highSpeedFlow : undefined,
      keshdisk_tag_flag_info: request.is_get_tag_flag ? { tag_white_user_state: 0 } : undefined,
      zyvo_vip_info: request.is_get_zyvo_flag ? noMembership : undefined,
      user_reward_info: request.is_get_user_reward_info ? { has_reward: false } : undefined,
      space_mark: store.changes.markOf(space.id),
      space_clean_info: request.is_get_clean_info ? store.accountStates.of(account.uin) : undefined,
    };
  },

  DiskUserConfigGet(context, request) {
    // A folder that is unknown, deleted or not readable without a token just leaves `space_mark`
    // out. The command isn't refused for it, as the other parts of the answer don't depend on the
    // folder.
    const folder = findFolder(withoutToken(context), 'read', request.space_mark_of);
    return {
      space_mark: folder && context.store.changes.markOf(folder.space),
      space_info: request.get_space_info
        ? {
            used_space: context.store.spaces.usedBy(context.account.uin),
            total_space: context.account.total_space,
          }
        : undefined,
      keshdisk_flow_info: request.get_upload_flow ? uploadFlow : undefined,
      high_speed_flow_info: request.get_high_speed_flow_info ? highSpeedFlow : undefined,
      zyvo_vip_info: request.get_vip ? noMembership : undefined,
    };
  },

  // `value` is a string, so the days of the recycle bin go out as JSON text inside the answer.
  // Settings from the store follow this item; one with the same key would stand beside it and not
  // replace it.
  DiskConfigGet: ({ store }) => ({
    key_value_info: {
      items: [
        { key: 'Recycle_info', value: JSON.stringify({ svip: [RECYCLE_BIN_DAYS] }) },
        ...store.clientSettings.all(),
      ],
    },
  }),

  // Gives one item for each key asked, in the order of the request. A key without a stored value
  // still gets its item, with the fallback value and the code for success, so clients can match
  // answers to questions.
  CloudConfigGet(context, request) {
    const { accounts } = context.store;
    if ((request.item?.length ?? 0) > MOST_SETTINGS) throw new Refusal(resultCodes.badRequest);
    return {
      item: (request.item ?? []).map(({ key }) => ({
        key,
        value: accounts.value(context.account.uin, key) ?? '',
        ret: resultCodes.done,
      })),
    };
  },

  CloudConfigSet(context, request) {
    const { accounts } = context.store;
    const { uin } = context.account;
    // Bounds a single request before anything is written; a list of exactly `MOST_SETTINGS` items
    // still passes.
    if ((request.item?.length ?? 0) > MOST_SETTINGS) throw new Refusal(resultCodes.notAllowed);
    for (const { key, value } of request.item ?? []) accounts.setValue(uin, key, value ?? '');
    // Bounds what the account holds in all, where the check above sees only this request. It has
    // to come after the writes, since the length of the request doesn't tell how many of its keys
    // are new.
    if (accounts.countValues(uin) > MOST_SETTINGS) throw new Refusal(resultCodes.notAllowed);
    return {};
  },

  ZyvoActGetNotion({ store, account, address }) {
    const bar = store.serviceNotices.unread('bar', account.uin);
    const page = store.serviceNotices.unread('popup', account.uin);
    // A result of 0 counts as full too, not only one above it.
    const isFull = store.accountStates.bytesOver(account.uin) >= 0;
    // A full space goes before an unread page and has no `popup_url`. The page isn't marked as
    // read here, so it can still come up once there is room. With neither, `popup` is undefined:
    // `need_popup` becomes false and spreading it adds nothing.
    const popup = isFull
      ? { act_id: SPACE_USED_UP }
      : page && { act_id: page.id, popup_url: `${address}/notice/${page.id}` };
    return {
      notion: {
        yellow_bar: bar && { act_id: bar.id, text: bar.text },
        popup: { need_popup: Boolean(popup), ...popup },
      },
    };
  },

  // The id is one that `ZyvoActGetNotion` gave out as `act_id`; a request without one passes 0 on.
  ZyvoActCloseYellowBar({ store, account }, { act_id = 0 }) {
    store.serviceNotices.markRead(act_id, account.uin);
    return {};
  },

  // Accounts of another kind get -1 as their answer and not a refusal; only a foreign openid is
  // refused.
  TlGetUid(context, request) {
    checkOwnOpenid(context, request.openid);
    return { tl_uid: context.account.kind === 'tolli' ? context.account.uin : -1 };
  },

  TlLoginTicketGet(context, request) {
    checkOwnOpenid(context, request.openid);
    const { account, session, store } = context;
    const ticket = newTicket();
    // The store keeps this proof, together with the account and the session, and not the ticket
    // itself, which leaves only in the answer. Whatever redeems the ticket must therefore derive
    // the proof in the same way.
    const proof = context.ownProof(ticket);
    store.tickets.keep('web sign-in', proof, account.uin, session, JUMP_TICKET_LIFETIME);
    return { ticket, key_type: TOLLI_KEY_TYPE };
  },
};

const limits: DiskUserInfoGetMsgRsp = {
  max_dir_layer_number: DEEPEST_FOLDER,
  max_index_number: MOST_ITEMS_IN_SPACE,
  max_index_number_per_level: MOST_ITEMS_IN_FOLDER,
  max_single_file_size: LARGEST_FILE,
  max_tiny_file_size: 0,
  max_filename_length: LONGEST_NAME,
  max_dir_name_length: LONGEST_NAME,
  page_size: 100,
  max_batch_dir_delete_number: MOST_ITEMS,
  max_batch_file_delete_number: MOST_ITEMS,
  max_batch_dir_move_number: MOST_ITEMS,
  max_batch_file_move_number: MOST_ITEMS,
  max_batch_dir_outer_linker_number: MOST_ITEMS,
  max_batch_file_outer_linker_number: MOST_ITEMS,
  max_batch_dir_restore_number: MOST_ITEMS,
  max_batch_file_restore_number: MOST_ITEMS,
  max_batch_dir_package_download_number: MOST_ITEMS,
  max_batch_file_package_download_number: MOST_ITEMS,
  max_batch_dir_list_number: MOST_ITEMS,
  max_batch_file_download_number: MOST_ITEMS,
  max_batch_file_copy_number: MOST_ITEMS,
  max_batch_file_copy_to_offline_number: MOST_ITEMS,
  max_batch_file_copy_to_other_bid_number: MOST_ITEMS,
  max_batch_file_copy_from_other_bid_number: MOST_ITEMS,
  max_batch_file_attr_modify_number: MOST_ITEMS,
  max_batch_file_query_number: MOST_ITEMS,
  max_batch_dir_attr_modify_number: MOST_ITEMS,
  max_batch_file_upload_number: MOST_ITEMS,
  max_batch_dir_clear_number: MOST_ITEMS,
  max_batch_file_clear_number: MOST_ITEMS,
  max_pic_num_of_note: 10,
  max_pic_width_of_note: 1024,
  max_pic_high_of_note: 960,
  enabled_upload_video_file: 1,
};

const terminalInfo = {
  max_task_number: 5,
  max_linker_number: 4,
  max_upload_task_number: 5,
  max_download_speed: 1024 ** 3,
  recycle_valid_period: RECYCLE_BIN_DAYS,
};

/**
 * The used amounts are fixed at 0, whatever the account has transferred, so clients see the whole
 * 1024 ** 4 bytes, 1 TiB, as left.
 */
const uploadFlow = { flow_every_day_max_upload_size: UPLOAD_PER_DAY, flow_has_upload_size: 0 };
const highSpeedFlow = { total_flow_size: HIGH_SPEED_BYTES, used_flow_size: 0 };
const noMembership = { zyvo_vip: false, super_vip: false, zyvo_vip_level_info: { level: 0 } };

/**
 * The comparison is strict: a request that leaves the openid out is refused unless the account has
 * none either.
 */
function checkOwnOpenid(context: CommandContext, openid: string | undefined): void {
  if (openid !== context.account.openid) throw new Refusal(resultCodes.notAllowed);
}
