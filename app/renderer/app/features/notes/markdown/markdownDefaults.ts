import { formulaMarks } from '@markdown';

export const markdownDefaults = {
  preview: formulaMarks,
  editor: {
    mode: 'GitHub Flavored Markdown',
    theme: 'base16-light',
    keyMap: 'sublime',
    lineNumbers: true,
    lineWrapping: true,
    indentUnit: 4,
    tabSize: 4,
    indentWithTabs: true,
    inputStyle: 'textarea',
    dragDrop: false,
    scrollPastEnd: false,
    autofocus: false,
    // Colouring runs in short turns, so that no key waits for it.
    workTime: 5,
    workDelay: 20,
  },
} as const;
