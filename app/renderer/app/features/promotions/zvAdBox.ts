/*
 * Fetches the first item of a board and opens a dialog with its picture; without an item nothing
 * opens. Click and close are reported with that item's trace and the `uin` read at the start.
 */
import { defineAsyncComponent } from 'vue';
import { account } from '@shared/requests/account';
import { openDialog } from '@shared/ui';
import { inServiceScheme } from './addresses';
import { firstOnBoard, tessal } from './tessal';

const BOARD_ID = 2769;
const CLICK = 2;
const CLOSE = 3;

const AdBox = defineAsyncComponent(() => import('./AdBox.vue'));

/** One promotion picture over the window, when the board has one. */
export const zvAdBox = {
  async init(): Promise<void> {
    const uin = account.getUin();
    const item = await firstOnBoard(BOARD_ID, uin);
    if (!item) return;
    const { fields, tessaltrace } = item;
    const link = inServiceScheme(fields.link);
    const tell = (tessaloper: number) => tessal.report({ from: 0, tessaloper, uin, tessaltrace });
    openDialog(AdBox, (close) => ({
      adImg: inServiceScheme(fields.img),
      onSubmit: () => {
        // An address that is no web address has become empty: nothing opens, but the click is
        // still reported.
        if (link) window.open(link);
        tell(CLICK);
      },
      onClose: () => {
        close();
        tell(CLOSE);
      },
    }));
  },
};
