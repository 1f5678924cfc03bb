/*
 * Asks the user to confirm disbanding or quitting a shared group, sends the request and has the
 * caller drop the group. The table holds the texts and the request of either way, and askToPart
 * takes both through the same steps. While a request is under way the group's id is kept in
 * beingLeft, so that a list which lacks the group already isn't mistaken for the doing of others.
 */
import type { SdkError } from '@bridge';
import { store } from '@core/store';
import { resultCodes } from '@protocol/resultCodes';
import { shownName } from '@shared/base/shownName';
import { report } from '@shared/base/report';
import type { ShareDirNode } from '@shared/model/shareDirNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { tellFailure, zvConfirm, zvToast } from '@shared/ui';

/** The two ways to be done with a group: its creator's, and that of the other members. */
const partings = {
  disband: {
    title: '解散共享组',
    msg: '确定要解散该共享组吗？',
    desc: '解散共享组后，共享组的所有文件将丢失',
    send: (group: ShareDirNode) =>
      shareServices('PERSON').deleteShareDir({
        dirKey: group.getId(),
        pdirKey: group.getPdirKey(),
        owner: group.getOwner(),
      }),
  },
  quit: {
    title: '退出共享组',
    msg: '确定要退出该共享组吗？',
    desc: '退出共享组后，您将失去共享组的访问权限',
    send: (group: ShareDirNode) =>
      shareServices('PERSON').leaveShareDir({
        dirKey: group.getId(),
        uin: Number(store.state.userInfo.uin),
      }),
  },
};

/** What the user is parting from: a list may lack it before the answer is here. */
const beingLeft = new Set<string>();
export const isBeingLeft = (group: ShareDirNode): boolean => beingLeft.has(group.getId());

export function askToPart(way: keyof typeof partings, group: ShareDirNode, done: () => void): void {
  // Takes send out, so that only the texts are spread into the dialog's options.
  const { send, ...question } = partings[way];
  const desc = `${shownName(group.getName())}：${question.desc}`;
  async function part(): Promise<void> {
    report.hot(`sharedir_${way}`);
    beingLeft.add(group.getId());
    // The mark goes on failure too, or a group that the user failed to leave would count as being
    // left from then on.
    await send(group).finally(() => beingLeft.delete(group.getId()));
    done();
    void store.dispatch('userInfo/loadSpaceFlowInfo');
    zvToast.ok(`${question.title}成功`);
  }
  function refused(error: SdkError): void {
    tellFailure(error);
    // Others were faster.
    if (error.ret === resultCodes.notInGroup) done();
  }
  // The request starts only with ok, and a failure ends in refused, so the promise handed to the
  // dialog does not reject for it.
  zvConfirm.alert({ ...question, desc, ok: () => part().catch(refused) });
}
