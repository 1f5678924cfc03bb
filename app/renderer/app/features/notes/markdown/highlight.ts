import './pageStandIn';
import CodeMirror from 'codemirror';
import 'codemirror/addon/runmode/runmode';
import 'codemirror/mode/meta';

/** Each is a file of its own, which brings the modes that it builds on. */
const modeFiles = import.meta.glob('/node_modules/codemirror/mode/*/*.js');

CodeMirror.modeInfo.push(
  { name: 'Stylus', mime: 'text/x-styl', mode: 'stylus', ext: ['styl'], alias: ['styl'] },
  // The editor has no mode of that name; this one knows the same comments, symbols and blocks.
  { name: 'Elixir', mime: 'text/x-elixir', mode: 'ruby', ext: ['ex'] },
);
CodeMirror.defineMIME('text/x-elixir', 'ruby');

/** The language is given by name or file ending. */
export async function highlight(code: string, language: string): Promise<string> {
  const found = CodeMirror.findModeByName(language) ?? CodeMirror.findModeByExtension(language);
  await modeFiles[`/node_modules/codemirror/mode/${found?.mode}/${found?.mode}.js`]?.();
  const type = found?.mime ?? found?.mimes?.[0] ?? 'text/plain';
  const highlighted = document.createElement('code');
  CodeMirror.runMode(code, type, highlighted, { tabSize: 4 });
  return [...highlighted.childNodes].join('');
}
