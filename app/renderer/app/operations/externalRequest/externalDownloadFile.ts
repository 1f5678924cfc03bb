import type { SdkError } from '@bridge';
import { emitter } from '@core/emitter';
import { here } from '@core/place';
import { openShared } from '@features/share';
import { resultCodes } from '@protocol/resultCodes';
import { failureText } from '@shared/base/failureText';
import { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { tellOfFailure } from '@shared/ui';
import { reportUse } from './reportUse';

type Keys = string | string[] | undefined;

/** Downloads the items behind the keys of a link: the user's own, or those of a share. */
export async function externalDownloadFile(keys: Keys): Promise<void> {
  // Whatever is shown: the link speaks of nothing there.
  const place = { ...here(), mod: 'disk' };
  reportUse('zyvo_share_download_event');
  try {
    for (const answer of await shareKeyParser.handleShareKeys(keys)) {
      const { file_list = [], dir_list = [], is_zyvo_share, file_owner, pwd, share_key } = answer;
      const nodes = [...file_list, ...dir_list].map((item) => new FileNode(item));
      const wishes = is_zyvo_share
        ? { ...place, protocol: true as const, file_owner, pwd, share_key }
        : place;
      if (nodes.length > 0) emitter.emit('operator:action', 'download', nodes, wishes);
    }
  } catch (failure) {
    // There is none when the user gives up.
    if (failure) tellOfFailure(failure, `外链解析错误:${failureText(failure)}`);
  }
}

const shareKeyParser = {
  /** One key after the other; the first that fails ends all. */
  async handleShareKeys(keys: Keys) {
    if (!keys) throw { ret: -1, msg: '无效的外链参数' };
    const answers = [];
    for (const key of [keys].flat()) {
      answers.push(await this.handleShareKey(key));
    }
    return answers;
  },

  /** Who gave the password on a web page may be signed in there as somebody else. */
  async handleShareKey(key: string) {
    const ask = () => diskServices('PERSON').fetchShareKeyFileList(key);
    try {
      return await ask();
    } catch (failure) {
      if ((failure as Partial<SdkError>).ret !== resultCodes.wrongSharePassword) throw failure;
      await openShared(key);
      return ask();
    }
  },
};
