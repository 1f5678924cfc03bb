/*
 * Makes the elements of the toolbar by name. createTool looks a name up in the choices first,
 * which become a select, and otherwise among the tools, which become a button. A click or a chosen
 * value then runs a command on the editor given at creation, or whatever function the tool holds.
 * Both tables are shared by all editors.
 */
import {
  Bold,
  Image,
  IndentDecrease,
  IndentIncrease,
  Italic,
  List,
  ListOrdered,
  Underline,
} from 'lucide-vue-next';
import { h, render, type Component } from 'vue';
import type { Editor } from './editor';

interface Tool {
  icon?: Component;
  click: (editor: Editor) => void;
}

interface Choice {
  /**
   * Without it, the chosen value is itself the command, as "justifyCenter" of justify.
   */
  command?: string;
  /** Text → value of the command. */
  values: Record<string, string>;
}

/** The name of each tool, as its button shows it. */
export const interfaceTexts: Record<string, string> = {
  bold: '加粗',
  italic: '斜体',
  underline: '下划线',
  font: '字体',
  size: '字号',
  color: '文字颜色',
  insertunorderedlist: '项目符号',
  insertorderedlist: '编号',
  justify: '对齐',
  indent: '增加缩进',
  outdent: '减少缩进',
  uploadimage: '插入图片',
};

const tools: Record<string, Tool | undefined> = {
  bold: command('bold', Bold),
  italic: command('italic', Italic),
  underline: command('underline', Underline),
  insertunorderedlist: command('insertUnorderedList', List),
  insertorderedlist: command('insertOrderedList', ListOrdered),
  indent: command('indent', IndentIncrease),
  outdent: command('outdent', IndentDecrease),
  uploadimage: {
    icon: Image,
    // It runs no command: the handlers of this event decide what happens.
    click: ({ eventMgr }) => (eventMgr as { raise(name: string): void }).raise('button_insert'),
  },
};

const choices: Record<string, Choice | undefined> = {
  font: {
    command: 'fontName',
    values: { 宋体: 'SimSun', 黑体: 'SimHei', 楷体: 'KaiTi', 等宽: 'monospace' },
  },
  size: { command: 'fontSize', values: { 小: '2', 中: '3', 大: '5', 特大: '6' } },
  color: {
    command: 'foreColor',
    values: { 黑色: '#1d2129', 灰色: '#626b79', 红色: '#e5484d', 绿色: '#1fa463', 蓝色: '#245eeb' },
  },
  justify: {
    values: { 左对齐: 'justifyLeft', 居中: 'justifyCenter', 右对齐: 'justifyRight' },
  },
};

/**
 * Replaces a tool of the same name, but only for buttons made afterwards, since each button keeps
 * the click it was made with. A name that is also in the choices still becomes a select.
 */
export function addTool(name: string, click: Tool['click'], icon?: Component): void {
  tools[name] = { icon, click };
}

/**
 * The name must be in one of the two tables, or createButton throws.
 */
export function createTool(editor: Editor, name: string): HTMLElement {
  const choice = choices[name];
  const element = choice ? createChoice(editor, name, choice) : createButton(editor, name);
  element.classList.add(`editor-ico-${name}`);
  element.title = interfaceTexts[name] ?? '';
  return element;
}

function createButton(editor: Editor, name: string): HTMLElement {
  const { icon, click } = tools[name]!;
  const button = document.createElement('button');
  button.type = 'button';
  if (icon) render(h(icon, { size: 18, strokeWidth: 1.75, 'aria-hidden': true }), button);
  // The selection stays in the text.
  button.addEventListener('mousedown', (event) => event.preventDefault());
  button.addEventListener('click', () => click(editor));
  return button;
}

function createChoice(editor: Editor, name: string, { command, values }: Choice): HTMLElement {
  const field = document.createElement('select');
  // The name of the tool stands first with an empty value, as the label of the closed list.
  field.append(new Option(interfaceTexts[name], ''));
  for (const [text, value] of Object.entries(values)) field.append(new Option(text, value));
  field.addEventListener('change', () => {
    if (command) editor.run(command, field.value, true);
    else editor.run(field.value);
    // Back to the label, so that the same value can be chosen twice in a row: without a new value
    // the browser fires no change event.
    field.selectedIndex = 0;
  });
  return field;
}

function command(name: string, icon: Component): Tool {
  return { icon, click: (editor) => editor.run(name) };
}
