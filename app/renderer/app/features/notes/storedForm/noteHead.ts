import { cut } from '@shared/base/cut';
import { NoteType } from '@shared/model/noteNode';
import { typedMarkdown } from './markdownEntities';

export const UNNAMED = '新建笔记';
/** Begins the title of a copy that was made because somebody else had changed the note, too: lists cut the end. */
const COPY_MARK = '（副本）';

const TITLE_LENGTH = 20;
const SUMMARY_LENGTH = 100;
/** In characters of markup. */
const READ_FOR_HEAD = 10_000;

/** Of a rich-text note: the start of its first line, and what follows. Reads no more than it needs. */
export function titleAndSummary(lines: Iterable<string>): { title: string; summary: string } {
  let title = '';
  let summary = '';
  for (const line of lines) {
    const text = line.trim();
    if (title) summary += text;
    else {
      title = cut(text, TITLE_LENGTH);
      summary = text.slice(title.length);
    }
    if (summary.length > SUMMARY_LENGTH) break;
  }
  return { title, summary: cut(summary, SUMMARY_LENGTH) };
}

const LINE_END = /<(br|\/(p|div|li|td|pre|h\d))\b/g;

/** All words of a stored text, for one that no editor can hold: its markup is never built. */
export function plainText(type: number, stored: string): string {
  if (type === NoteType.markdown) return typedMarkdown(stored);
  const words = stored.replace(LINE_END, '\n$&').replace(/<[^<>]*>/g, '');
  const page = new DOMParser().parseFromString(words.replaceAll('<', '&lt;'), 'text/html');
  return page.body.textContent.replaceAll('\u00a0', ' ');
}

/** Of a stored text that no editor has shown. */
export function headOfText(type: number, stored: string): { title: string; summary: string } {
  if (type === NoteType.markdown) {
    return { title: findTitle(typedMarkdown(stored)) || UNNAMED, summary: '' };
  }
  const start = stored.slice(0, READ_FOR_HEAD).replace(LINE_END, '\n$&');
  const text = new DOMParser().parseFromString(start, 'text/html').body.textContent;
  const { title, summary } = titleAndSummary(text.split('\n'));
  return { title: title || (stored.includes('<img') ? '图片笔记' : UNNAMED), summary };
}

/** Of a rich-text note that goes on with these lines. */
export function longerSummary(before: string, lines: string[]): string {
  return cut(before + lines.map((line) => line.trim()).join(''), SUMMARY_LENGTH);
}

/** Of a Markdown note: its first heading outside fences, else its first line. */
export function findTitle(text: string): string {
  const lines = text.split('\n').map((line) => line.trim());
  let isInFence = false;
  for (const line of lines) {
    if (line.includes('```')) isInFence = !isInFence;
    const heading = isInFence ? null : /^#+\s(.+)/.exec(line);
    if (heading) return heading[1]!;
  }
  const first = lines.find(Boolean) ?? '';
  return first.startsWith('#') ? '' : first;
}

export function markedAsCopy(name: string): string {
  return name.startsWith(COPY_MARK) ? name : COPY_MARK + name;
}

/** The title follows the text; a copy stays marked until its first line becomes another one. */
export function nameAfter(before: string, title: string): string {
  if (!before.startsWith(COPY_MARK)) return title;
  const known = before.slice(COPY_MARK.length);
  return title.startsWith(known) || known.startsWith(title) ? COPY_MARK + title : title;
}
