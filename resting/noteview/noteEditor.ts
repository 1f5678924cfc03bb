/*
 * Extends the library's editor for notes by writing additions onto its shared prototype. Reading
 * and loading then pass through the events of an EventMgr, where filters can replace the text, and
 * changes are tracked from creation on. getJsonContent derives what is saved from the text as read
 * out.
 */
import { Brenn, type Editor, type EditorOptions } from './brenn';
import { trackChanges } from './changeTracking';
import { EventMgr } from './eventMgr';
import { HtmlToText } from './filters/htmlToText';

/** A note's content as it is saved. */
export interface NoteContent {
  content: string;
  text: string;
  title: string;
  summary: string;
  /** The addresses of its pictures. */
  pics: string[];
}

/** An editor of the library with what this page adds to it. */
export interface NoteEditor extends Omit<Editor, 'eventMgr'> {
  eventMgr: EventMgr;
  /** When a change was told last. */
  lastChangeTime: number;
  /** Without a text it cleans the present one. */
  setHtml(html?: string): void;
  isSelectRangeEmpty(): boolean;
  getJsonContent(): NoteContent;
}

const SUMMARY_LENGTH = 50;
const { handler } = Brenn.editor;
/**
 * Taken before the additions overwrite them, since the new methods call the old ones.
 */
const library = {
  _afterCreate: handler._afterCreate,
  html: handler.html,
};

const additions: Partial<NoteEditor> & ThisType<NoteEditor> = {
  // The events must exist before trackChanges, which registers on them at once.
  _afterCreate(): void {
    this.eventMgr = new EventMgr();
    library._afterCreate.call(this);
    trackChanges(this);
  },

  setHtml(html): void {
    this.cmd.setHtml(this.eventMgr.raise('setHtml', html ?? this.html()));
    // The next input is then told without the wait for the quiet time.
    this.lastChangeTime = 0;
  },

  html(): string {
    return this.eventMgr.raise('html', library.html.call(this));
  },

  isSelectRangeEmpty(): boolean {
    // A selection of type "None" also gives false, so this is true only with a caret in the
    // document.
    return this.win.getSelection()?.type === 'Caret';
  },

  // The first line that isn't blank is the title. The others are joined without a separator and
  // cut to 50 characters: lines "A", "b", "c" give title "A" and summary "bc".
  getJsonContent(): NoteContent {
    const text = this.html();
    const { body } = new DOMParser().parseFromString(`<body>${text}`, 'text/html');
    const lines = HtmlToText(text)
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean);
    // The attribute gives the address as written, where the src property would resolve it.
    // Pictures without one are left out below, and repeated addresses count once.
    const pics = [...body.querySelectorAll('img')].map((picture) => picture.getAttribute('src'));
    return {
      content: body.innerHTML,
      text,
      title: lines[0] ?? '',
      summary: lines.slice(1).join('').slice(0, SUMMARY_LENGTH),
      pics: [...new Set(pics.filter((address) => address !== null))],
    };
  },

  /** Pasted picture files go to the page, which uploads them. */
  _pasteBase64(): void {
    // Listens in the capture phase, so it comes before paste handlers on elements inside the
    // window.
    this.win.addEventListener(
      'paste',
      (event) => {
        const items = [...(event.clipboardData?.items ?? [])];
        const picture = items.find(
          ({ kind, type }) => kind === 'file' && type.startsWith('image/'),
        );
        // Other pastes take their usual way.
        if (!picture) return;
        event.preventDefault();
        const detail = picture.getAsFile();
        document.body.dispatchEvent(new CustomEvent('uploadPic', { detail }));
      },
      true,
    );
  },
};

// Must run before an editor is created, as _afterCreate is called during creation.
Object.assign(handler, additions);

export function createNoteEditor(options: EditorOptions): NoteEditor {
  return Brenn.editor(options) as unknown as NoteEditor;
}
