import { createTool } from './tools';
import writingStyle from './writing.css?inline';

export interface EditorOptions {
  /** Of the element that becomes the editor. */
  id: string;
  buttons: string[];
  rightButtons?: string[];
  max_content: number;
}

/** What the library tells the page, if the page has given the editor an event manager. */
interface LibraryEvents {
  raise(name: 'button_insert' | 'onAfterPaste'): void;
  raise(name: 'paste_base64' | 'onPasteHtml', text: string): string;
}

/** One editor: a toolbar above a frame whose body is written in. */
export class Editor {
  readonly toolbar = document.createElement('div');
  readonly editor: HTMLElement;
  readonly doc: Document;
  readonly win: Window;
  readonly cmd = { setHtml: (html: string) => void (this.doc.body.innerHTML = html) };
  eventMgr?: unknown;

  constructor(readonly options: EditorOptions) {
    const frame = document.createElement('iframe');
    frame.className = 'editor-area';
    frame.title = '笔记内容';
    this.toolbar.className = 'editor-toolbar';
    this.editor = document.getElementById(options.id)!;
    this.editor.classList.add('editor');
    this.editor.append(this.toolbar, frame);
    this.win = frame.contentWindow!;
    this.doc = frame.contentDocument!;
    this.doc.head.append(
      Object.assign(this.doc.createElement('style'), { textContent: writingStyle }),
    );
    this.doc.body.contentEditable = 'true';
    this.doc.execCommand('defaultParagraphSeparator', false, 'p');
    const right = document.createElement('div');
    right.className = 'editor-toolbar-right';
    right.append(...(options.rightButtons ?? []).map((name) => createTool(this, name)));
    this.toolbar.append(...options.buttons.map((name) => createTool(this, name)), right);
  }

  html(): string {
    return this.doc.body.innerHTML;
  }

  insertHtml(html: string): void {
    this.run('insertHTML', html);
  }

  /** Formats what is selected, or what is typed next. */
  run(command: string, value = '', byStyle = false): void {
    this.win.focus();
    this.doc.execCommand('styleWithCSS', false, String(byStyle));
    this.doc.execCommand(command, false, value);
  }

  /** The end of every creation. */
  _afterCreate(): void {
    this.doc.addEventListener('paste', (event) => {
      const html = event.clipboardData?.getData('text/html');
      if (event.defaultPrevented) return;
      if (!html) return void setTimeout(() => this.events?.raise('onAfterPaste'));
      event.preventDefault();
      this.paste(html);
    });
    this._pasteBase64();
  }

  /** Takes pasted picture files. */
  _pasteBase64(): void {
    this.doc.addEventListener('paste', ({ clipboardData }) => {
      const file = [...(clipboardData?.files ?? [])].find(({ type }) => type.startsWith('image/'));
      if (!file) return;
      const reader = new FileReader();
      reader.onload = () => this.events?.raise('paste_base64', reader.result as string);
      reader.readAsDataURL(file);
    });
  }

  private get events(): LibraryEvents | undefined {
    return this.eventMgr as LibraryEvents | undefined;
  }

  /** A picture that comes as its own markup is told as a picture. */
  private paste(html: string): void {
    const { body } = new DOMParser().parseFromString(html, 'text/html');
    const [picture] = body.querySelectorAll('img');
    const isPicture = picture?.src.startsWith('data:image/') && !body.textContent.trim();
    if (isPicture) return void this.events?.raise('paste_base64', picture!.src);
    this.insertHtml(this.events?.raise('onPasteHtml', body.innerHTML) ?? body.innerHTML);
    this.events?.raise('onAfterPaste');
  }
}
