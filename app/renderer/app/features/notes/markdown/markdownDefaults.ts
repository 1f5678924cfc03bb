export const markdownDefaults = {
  preview: {
    latexInlineOpen: '$',
    latexInlineClose: '$',
    latexBlockOpen: '$$',
    latexBlockClose: '$$',
  },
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
  },
} as const;
