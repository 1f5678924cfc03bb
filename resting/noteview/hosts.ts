import type { NoteContent } from './noteEditor';

export type SavedContent = NoteContent & { session_id: string };

/** What the window around this page offers. */
interface ParentHooks {
  call_editor_inited(): void;
  call_note_content_change(noteId: string): void;
  call_note_show_tip(type: 'warn', text: string): void;
  call_save_note(noteId: string, content: SavedContent, isAuto?: boolean): void;
  call_close_note_pic_upload_mask(): void;
}

/** What a native client offers that shows this page in a browser control. */
interface NativeHost {
  CallZyvoClient_UpdateContent_Begin(id: string, isCache: 'true' | 'false'): void;
  CallZyvoClient_UpdateContent_Step(id: string, piece: string): void;
  CallZyvoClient_UpdateContent_End(id: string): void;
  CallZyvoClient_SaveNote(id: string, text: '', isAuto: string): void;
  CallZyvoClient_InsertImage(content: string): void;
  CallZyvoClient_OnDocumentChange(id: string, inputMethod: 'NO_IME'): void;
  CallZyvoClient_OnPasteImageBuffer_Begin(id: string): void;
  CallZyvoClient_OnPasteImageBuffer_Step(id: string, piece: string): void;
  CallZyvoClient_OnPasteImageBuffer_End(id: string): void;
  CallZyvoClient_EchoFromJS(value: unknown): void;
  CallZyvoClient_SaveCacheFail(cacheKey: string): void;
}

const MAX_STEP_ARGUMENT_LENGTH = 10_240;

/** Both answer whether the host offers the function. */
export const askParent = caller<ParentHooks>(() => window.parent);
export const askNativeHost = caller<NativeHost>(() => window.external);
export const askOuterWindow = caller<ParentHooks>(() => window.parent.parent);

export function hasNativeHost(name: keyof NativeHost): boolean {
  return typeof (window.external as Partial<NativeHost> | undefined)?.[name] === 'function';
}

/** Hands a note's content over, under the key of a cache in place of the note's id if there is one. */
export function transferContent(content: SavedContent, cacheKey?: string): void {
  const id = cacheKey ?? content.session_id;
  if (!askNativeHost('CallZyvoClient_UpdateContent_Begin', id, cacheKey ? 'true' : 'false')) return;
  for (const piece of piecesOf(JSON.stringify(content))) {
    askNativeHost('CallZyvoClient_UpdateContent_Step', id, piece);
  }
  askNativeHost('CallZyvoClient_UpdateContent_End', id);
}

/** Answers whether there is a host that takes pictures. */
export function transferPicture(id: string, base64: string): boolean {
  if (!askNativeHost('CallZyvoClient_OnPasteImageBuffer_Begin', id)) return false;
  for (const piece of piecesOf(base64)) {
    askNativeHost('CallZyvoClient_OnPasteImageBuffer_Step', id, piece);
  }
  askNativeHost('CallZyvoClient_OnPasteImageBuffer_End', id);
  return true;
}

function piecesOf(text: string): string[] {
  const count = Math.ceil(text.length / MAX_STEP_ARGUMENT_LENGTH);
  return Array.from({ length: count }, (_, index) =>
    text.slice(index * MAX_STEP_ARGUMENT_LENGTH, (index + 1) * MAX_STEP_ARGUMENT_LENGTH),
  );
}

function caller<Host>(host: () => unknown) {
  return <Name extends keyof Host & string>(
    name: Name,
    ...args: Host[Name] extends (...args: infer Args) => void ? Args : never
  ): boolean => {
    const offered = functionOf(host(), name);
    offered?.(...args);
    return Boolean(offered);
  };
}

/** A window of another origin offers nothing, and says so by an error. */
function functionOf(host: unknown, name: string): ((...args: unknown[]) => void) | undefined {
  try {
    const offered = (host as Record<string, unknown> | undefined)?.[name];
    return typeof offered === 'function' ? (offered.bind(host) as () => void) : undefined;
  } catch {
    return undefined;
  }
}
