/*
 * Offers what can be done with the chosen share links and runs the entry that was picked. Menu and
 * toolbar give the full choice for a single valid link, and otherwise cancelling alone. Cancelling
 * and copying are handed on at once; settings and visitors open a dialog, and once it is done the
 * list catches up.
 */
import { teamShareDialog } from '@features/share';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { lineEnd } from '@shared/requests/choose';
import { inSameEvent, openDialog, type MenuEntry } from '@shared/ui';
import { here, startLeading } from '@core/place';
import { store } from '@core/store';
import { copyLink } from '../recipe';
import ZvTeamShareRecord from './ZvTeamShareRecord.vue';

type LinkEntry = MenuEntry<'copy' | 'setting' | 'record' | 'cancel'>;

export function linkMenuItems(selected: ShareLinkNode[]): LinkEntry[] {
  const cancel: LinkEntry = { name: '取消分享', method: 'cancel' };
  if (!isOneThatLives(selected)) return [cancel];
  return [
    { name: '复制分享链接', method: 'copy' },
    { name: '分享设置', method: 'setting' },
    { name: '访问记录', method: 'record' },
    cancel,
  ];
}

/**
 * Differs from the menu in its icons, and in that cancelling is marked with more when it stands
 * beside other entries.
 */
export function linkToolbarItems(selected: ShareLinkNode[]): LinkEntry[] {
  const cancel: LinkEntry = { name: '取消分享', icon: 'cancel', method: 'cancel' };
  if (!isOneThatLives(selected)) return [cancel];
  return [
    { name: '复制链接', icon: 'copy', method: 'copy' },
    { name: '分享设置', icon: 'set', method: 'setting' },
    { name: '访问记录', icon: 'record', method: 'record' },
    { ...cancel, more: true },
  ];
}

/**
 * Cancelling takes the whole selection, the other entries its first link, as they are offered for
 * one link alone. An empty selection does nothing.
 */
export function runLinkEntry({ method }: LinkEntry, selected: ShareLinkNode[]): void {
  const [link] = selected;
  if (!link) return;
  if (method === 'cancel') void store.dispatch('teamShare/cancelShare', selected);
  else if (method === 'copy') void copyLink(link);
  else if (method === 'setting') void changeSettings(link);
  else void showVisitors(link);
}

/**
 * The place is noted before the wait for requests on this link's share key, and mayLead is asked
 * after it, so the dialog can still be called off. The link's data is read after the wait as well,
 * and so includes changes that were under way.
 */
async function changeSettings(link: ShareLinkNode): Promise<void> {
  const place = here();
  const mayLead = startLeading(place, link.getName());
  // The link would not have them yet, be they from an earlier dialog of it.
  await inSameEvent(lineEnd(link.getShareKey()));
  if (!mayLead()) return;
  await teamShareDialog.show({
    place,
    shareInfo: link.getOriData(),
    topAuthLevel: link.getTopAuthLevel(),
    // Writes the change into the listed link itself. A remain_time left out keeps the old one,
    // whereas 0 is a value and is set.
    modifyCallback({ zyvo_share_auth_info: info = {}, remain_time }) {
      link.setAuthInfo(info);
      if (remain_time !== undefined) link.setRemainTime(remain_time);
    },
  });
  // A change may outlast its dialog.
  await lineEnd(link.getShareKey());
  await followOthers();
}

/**
 * The team comes from the list and not from the team module, so the list must exist by now. The
 * wait lasts until the dialog is closed.
 */
async function showVisitors(link: ShareLinkNode): Promise<void> {
  const { team } = store.state.teamShare!.links!;
  await openDialog(ZvTeamShareRecord, (close) => ({
    shareKey: link.getShareKey(),
    teamUin: team.getTeamUin(),
    onClose: () => close(),
  })).answer;
  await followOthers();
}

/** A dialog may have told that another manager has cancelled its link. */
const followOthers = () => store.dispatch('teamShare/catchUp');

/**
 * False for an empty selection and for two or more links; a single one is judged by isInvalid.
 */
function isOneThatLives([first, second]: ShareLinkNode[]): boolean {
  return !second && first !== undefined && !first.isInvalid();
}
