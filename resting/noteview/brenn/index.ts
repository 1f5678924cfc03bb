import './brenn.css';
import { Editor, type EditorOptions } from './editor';
import { addTool, interfaceTexts } from './tools';

export type { Editor, EditorOptions } from './editor';

/** A small editor for rich text. Pages extend all editors by their shared `handler`. */
export const Brenn = {
  editor: Object.assign(createEditor, {
    /** A button of the toolbar, with what a click on it does. */
    add: addTool,
    lang: (texts: Record<string, string>) => void Object.assign(interfaceTexts, texts),
    instances: {} as Record<string, Editor>,
    handler: Editor.prototype,
  }),
};

function createEditor(options: EditorOptions): Editor {
  const editor = new Editor(options);
  Brenn.editor.instances[options.id] = editor;
  editor._afterCreate();
  return editor;
}
