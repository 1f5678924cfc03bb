import type { SdkError } from '@bridge';
import { renewPassword } from '@features/share';
import { resultCodes } from '@protocol/resultCodes';
import { ItemCollection } from '@shared/model/itemCollection';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { inLine } from '@shared/requests/choose';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { defineModule } from '@core/defineModule';
import { store } from '@core/store';
import { linkView, tellOutcome } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    share: typeof shareModule;
  }
}

interface PasswordChange {
  shareNode: ShareLinkNode;
  password: string;
}

const service = () => shareServices('PERSON');
const view = linkView<ItemCollection<ShareLinkNode>>('share', service);

/** The user's share links. The actions on passwords answer whether nothing is left to change. */
export const shareModule = defineModule({
  state: () => ({ ...view.state(), links: new ItemCollection<ShareLinkNode>() }),

  getters: view.getters,

  mutations: {
    /** A link that this window has just made. */
    unshift({ links }, node: ShareLinkNode) {
      links.unshiftNode(node);
    },
    /** The service has taken that password. The list may have come anew since it was sent. */
    protect({ links }, { shareNode, password }: PasswordChange) {
      for (const link of [shareNode, ...links.getKidNodes()]) {
        if (link.getId() === shareNode.getId()) link.setSharePwd(password);
      }
    },
    remove({ links }, nodes: ShareLinkNode[]) {
      links.removeNodes(nodes);
    },
    forget({ listing, links }) {
      listing.stop();
      links.removeAll();
    },
  },

  actions: {
    ...view.actions,
    createPwd: (_context, change: PasswordChange) =>
      changePassword('createSharePassword', change, '创建分享密码成功'),
    modifyPwd: (_context, change: PasswordChange) =>
      changePassword('modifySharePassword', change, '修改分享密码成功'),
    deletePassword: (_context, { shareNode }: Pick<PasswordChange, 'shareNode'>) =>
      changePassword('removeSharePassword', { shareNode, password: '' }, '已取消加密'),
  },
});

async function changePassword(
  method: `${'create' | 'modify' | 'remove'}SharePassword`,
  { shareNode, password }: PasswordChange,
  success: string,
): Promise<boolean> {
  const shareKey = shareNode.getShareKey();
  const request = inLine(shareKey, async () => {
    await service()[method]({ shareKey, password });
    store.commit('share/protect', { shareNode, password });
  });
  void tellOutcome(request, success);
  const end = inLine(shareKey, () => request.catch((failure) => lookAgain(shareNode, failure)));
  return end.then(
    () => true,
    () => false,
  );
}

/** Another machine may have cancelled the link. What failed otherwise may have been carried out all the same. */
async function lookAgain(shareNode: ShareLinkNode, failure: SdkError): Promise<void> {
  if (failure.ret === resultCodes.shareGone) return store.commit('share/remove', [shareNode]);
  await renewPassword(shareNode).catch(() => {});
  throw failure;
}
