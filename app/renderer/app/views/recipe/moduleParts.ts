import { report } from '@shared/base/report';
import { zvContextmenu, type MenuEntry, type Position } from '@shared/ui';
import { emitter } from '@core/emitter';
import { here, isShown } from '@core/place';
import { store, type RootState, type WindowStore } from '@core/store';

/** The views whose module says whether they are shown, and asks again for what failed. */
export type ViewAlias = AliasIn<Parameters<WindowStore['dispatch']>[0]>;

type AliasIn<Action> = Action extends `${infer Alias}/retryLoad` ? Alias : never;

/** The getter `activated`: the view is the shown one and no search covers it. */
export function activatedAs(alias: string) {
  return (_state: unknown, _getters: unknown, window: RootState): boolean => isShown(alias, window);
}

/** The menu of a view's empty area; the methods of its entries are actions of the view's module. */
export function showAreaMenu(alias: string, items: MenuEntry[], position: Position): void {
  if (!store.getters['userInfo/loaded']) return;
  zvContextmenu.show({
    items,
    position,
    itemClick: (method) => store.view(alias).dispatch(method as 'refresh'),
  });
}

export const uploadActions = {
  uploadFile(): void {
    emitter.emit('upload:uploadfile', here());
    report.hot('ctxmenu_uploadfile');
  },
  uploadFolder(): void {
    emitter.emit('upload:uploadfolder', here());
    report.hot('ctxmenu_uploadfolder');
  },
};
