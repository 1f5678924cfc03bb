const pictures = import.meta.glob<string>('/app/static/icons/types/*.svg', {
  eager: true,
  query: '?url',
  import: 'default',
});

/** Each picture has its classes, as `icon-doc-m` for rows and `icon-doc-l` for tiles. */
const rules = Object.entries(pictures).map(([path, address]) => {
  const [, type] = /(\w[\w-]*)\.svg$/.exec(path)!;
  return `.icon-${type}-m, .icon-${type}-l { background-image: url("${address}") }`;
});

const sheet = new CSSStyleSheet();
sheet.replaceSync(rules.join('\n'));
document.adoptedStyleSheets.push(sheet);
