/*
 * Turns the signed-in user's record in the store into a group member, with empty text for missing
 * fields.
 */
import { store } from '@core/store';
import type { ShareDirUser } from '@protocol';

export function userAsMember(): ShareDirUser {
  const { uin, nick_name, head_img_url, https_head_img_url } = store.state.userInfo;
  return {
    uin: Number(uin),
    nickname: nick_name ?? '',
    logo: head_img_url ?? '',
    https_logo: https_head_img_url ?? '',
  };
}
