/*
 * Sets up CodeMirror for Markdown notes and creates its editors. Loading it defines the mode
 * 'note' and replaces the search commands for all CodeMirror editors of the program; createEditor
 * then names that mode, so the definition has to run first.
 */
import CodeMirror, { type Editor } from 'codemirror';
import 'codemirror/addon/dialog/dialog.css';
import 'codemirror/addon/edit/continuelist';
import 'codemirror/addon/search/jump-to-line';
import 'codemirror/addon/search/matchesonscrollbar';
import 'codemirror/addon/search/matchesonscrollbar.css';
import 'codemirror/addon/search/search';
import 'codemirror/keymap/sublime';
import 'codemirror/lib/codemirror.css';
import 'codemirror/mode/gfm/gfm';
import 'codemirror/mode/meta';
import 'codemirror/theme/base16-light.css';
import { markdownDefaults } from '@features/notes/markdown/markdownDefaults';
import { defineBoundedMode } from './boundedMode';

/**
 * Without a known mode of that name the text stays plain.
 */
const name = CodeMirror.findModeByName(markdownDefaults.editor.mode)?.mime ?? 'text/plain';
// Typed tags are text. Read as markup, an open one would indent the next lines into a code block.
defineBoundedMode('note', { name, xml: false });

/**
 * Matches "- " and "* [x] ", but neither "1. " nor "- a".
 */
const EMPTY_LIST_ITEM = /^\s*[-*+] (\[[ x]\] )?$/;

// Their bar stays until it is left, and takes its marks along.
Object.assign(CodeMirror.commands, {
  find: CodeMirror.commands.findPersistent,
  findNext: CodeMirror.commands.findPersistentNext,
  findPrev: CodeMirror.commands.findPersistentPrev,
});

/**
 * The keys are CodeMirror's own English texts, and must match them to the letter to be replaced.
 */
const phrases = {
  'Search:': '查找：',
  '(Use /re/ syntax for regexp search)': '（/正则表达式/）',
  'Replace:': '替换：',
  'Replace all:': '全部替换：',
  'Replace with:': '替换为：',
  'With:': '替换为：',
  'Replace?': '替换？',
  Yes: '是',
  No: '否',
  All: '全部',
  Stop: '停止',
  'Jump to line:': '跳转到行：',
  '(Use line:column or scroll% syntax)': '（行:列，或百分比）',
};

export function createEditor(element: HTMLElement, value: string): Editor {
  // In extraKeys, which go before the key map, the empty function for Cmd-T counts as handling the
  // key, so nothing else happens.
  return CodeMirror(element, {
    ...markdownDefaults.editor,
    value,
    mode: 'note',
    phrases,
    screenReaderLabel: 'Markdown 笔记内容',
    extraKeys: { Tab: indent, 'Cmd-T': () => {}, Enter: 'newlineAndIndentContinueMarkdownList' },
  });
}

/**
 * Tab indents selected lines instead of replacing them, and nests a list item that is still empty:
 * the tab goes to the start of the line, "- " becomes a tab and "- ", and the cursor returns to
 * the end. Elsewhere it inserts a tab at the cursor.
 */
function indent(editor: Editor): void {
  if (editor.somethingSelected()) return editor.execCommand('indentMore');
  const { line } = editor.getCursor();
  if (!EMPTY_LIST_ITEM.test(editor.getLine(line))) return editor.execCommand('insertTab');
  editor.replaceRange('\t', { line, ch: 0 }, undefined, '+input');
  editor.execCommand('goLineEnd');
}
