/*
 * Offers the entries for selected share links and carries out the chosen one. The menu and the
 * toolbar both shrink to cancelling unless exactly one link that has not expired is selected.
 * runLinkEntry passes the work on to the store or to copyLink, or opens the password dialog once
 * the requests in line for that link have ended.
 */
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { lineEnd } from '@shared/requests/choose';
import { inSameEvent, openDialog, type MenuEntry } from '@shared/ui';
import { here, startLeading } from '@core/place';
import { store } from '@core/store';
import { mayAddData } from '@core/user/mayAddData';
import { copyLink } from '../recipe';
import ZvSharePwdDialog from './ZvSharePwdDialog.vue';

export interface LinkEntry extends MenuEntry<'view' | 'password' | 'copy' | 'cancel'> {
  /** Also an account that is over its space may use it. */
  isAlwaysOpen?: boolean;
}

export function linkMenuItems(selected: ShareLinkNode[]): LinkEntry[] {
  const cancel: LinkEntry = { name: '取消分享', method: 'cancel', isAlwaysOpen: true };
  const link = onlyLiving(selected);
  if (!link) return [cancel];
  return [
    { name: '访问分享链接', method: 'view' },
    passwordEntry(link),
    { name: '复制分享链接', method: 'copy' },
    cancel,
  ];
}

export function linkToolbarItems(selected: ShareLinkNode[]): LinkEntry[] {
  const cancel: LinkEntry = { name: '取消分享', icon: 'cancel', method: 'cancel' };
  const link = onlyLiving(selected);
  if (!link) return [cancel];
  return [
    { name: '访问', icon: 'link', method: 'view' },
    { name: '复制链接', icon: 'copy', method: 'copy' },
    { ...passwordEntry(link), more: true },
    { ...cancel, more: true },
  ];
}

/**
 * Cancelling takes the whole selection, the other methods its first link. Nothing happens for an
 * empty selection, nor when mayAddData refuses and the entry is not isAlwaysOpen.
 */
export function runLinkEntry({ method, isAlwaysOpen }: LinkEntry, selected: ShareLinkNode[]): void {
  const [shareNode] = selected;
  if (!shareNode || !(isAlwaysOpen || mayAddData())) return;
  if (method === 'cancel') void store.dispatch('share/cancelShare', selected);
  else if (method === 'view') store.commit('control/goLink', shareNode.getRawUrl());
  else if (method === 'copy') void copyLink(shareNode);
  else void changePassword(shareNode);
}

async function changePassword(shareNode: ShareLinkNode): Promise<void> {
  // Taken before the wait, so that mayCome goes by the place where the user asked and not by where
  // they are afterwards.
  const mayCome = startLeading(here(), shareNode.getName());
  // The link would not have one yet that is still being sent.
  await inSameEvent(lineEnd(shareNode.getShareKey()));
  openDialog(ZvSharePwdDialog, (close) => ({ shareNode, onClose: close }), { mayCome });
}

/**
 * Gives undefined for no link, for an expired one and for two or more, whether those have expired
 * or not.
 */
function onlyLiving([first, second]: ShareLinkNode[]): ShareLinkNode | undefined {
  return second || first?.isExpired() ? undefined : first;
}

function passwordEntry(link: ShareLinkNode): LinkEntry {
  return { name: link.isSecret() ? '修改访问密码' : '创建访问密码', method: 'password' };
}
