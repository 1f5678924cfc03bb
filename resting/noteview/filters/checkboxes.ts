/*
 * Swaps check boxes between their two forms as text passes through the editor's events. Reading
 * out turns pictures into inputs, loading turns inputs into pictures, and a click in the document
 * flips a picture's class.
 */
import type { NoteEditor } from '../noteEditor';

const TICKED = '<img class="checkbox_check">';
const UNTICKED = '<img class="checkbox_uncheck">';
/**
 * The second group is "un" for an open box and undefined for a ticked one.
 */
const picture = /<img\s+class=(["'])checkbox_(un)?check\1[^>]*>/gi;
const storedBox = /<input\s+type=(["'])checkbox\1[^>]*>/gi;

/** Check boxes are pictures in the editor, and inputs in the stored text. */
export function InstallToEditor(editor: NoteEditor): void {
  const { eventMgr, doc } = editor;
  eventMgr.on('html', (args) => {
    args[0] = args[0].replace(picture, (_, _quote, open?: string) =>
      open ? '<input type="checkbox">' : '<input type="checkbox" checked="true">',
    );
  });
  eventMgr.on('setHtml', (args) => {
    args[0] = args[0].replace(storedBox, (box) => (/\bchecked\b/i.test(box) ? TICKED : UNTICKED));
  });
  // Writes pasted boxes anew, so that attributes besides the class are lost.
  eventMgr.on('onPasteHtml', (args) => {
    args[0] = args[0].replace(picture, (_, _quote, open?: string) => (open ? UNTICKED : TICKED));
  });
  eventMgr.on('button_checkbox', () => {
    editor.insertHtml(`<p>${UNTICKED}&nbsp;</p>`);
    eventMgr.raise('onchange');
  });
  doc.addEventListener('click', ({ target }) => {
    const box = target as Element;
    if (box.localName !== 'img' || !box.className.startsWith('checkbox_')) return;
    // The class is the whole state of a box, which "html" later reads.
    box.className = box.className === 'checkbox_check' ? 'checkbox_uncheck' : 'checkbox_check';
    eventMgr.raise('onchange');
  });
}
