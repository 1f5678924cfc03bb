/*
 * Puts a script into each new document that offers the menu in text fields and reports the choice
 * through a binding, which is turned into an editing command here.
 */
import { textFont } from '@base/textFont';
import { offerFieldMenu } from '../page/offerFieldMenu';
import { callInPage } from '../page/pageScript';
import { showMenu } from '../page/showMenu';
import { editingCommands, menuEntries } from '../popupMenu';
import { textFieldMenu } from '../textFieldMenu';
import type { BrowserPage } from './browser';

const WORLD = 'fields';
const BINDING = 'chooseForField';

/** Text fields of the service's pages have the menu of all others. */
export function serviceFieldMenu(
  { session }: BrowserPage,
  servedOrigin: string,
  edit: (command: string) => void,
): void {
  session.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }) => {
    // The payload is the position of the chosen entry as text. One that names no entry, or an
    // entry without a role, does nothing.
    const role = name === BINDING && textFieldMenu[Number(payload)]?.role;
    if (role) edit(editingCommands[role]);
  });
  // Only the script's own world gets the binding; the page's scripts don't see it.
  session.post('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
  // They become part of the script's source, hence the JSON.
  const facts = [servedOrigin, menuEntries(textFieldMenu), textFont, BINDING];
  session.post('Page.addScriptToEvaluateOnNewDocument', {
    worldName: WORLD,
    source: callInPage(offerFieldMenu, `${showMenu}`, ...facts.map((fact) => JSON.stringify(fact))),
  });
}
