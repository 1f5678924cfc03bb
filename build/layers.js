/*
 * Holds the import rules between the project's folders and the ESLint rule that enforces them. For
 * each import or re-export, the importing file is looked up in the table of layers and the import
 * is turned into a path below the root. That path must lie in the file's own layer or in one that
 * its entry allows. Packages and files outside the table pass unchecked.
 */
import { readFileSync } from 'node:fs';
import { posix, relative } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const { paths } = JSON.parse(readFileSync(`${root}tsconfig.json`, 'utf8')).compilerOptions;

const mainWindow = 'app/renderer/app';
/** The layers of the main window, from the top. */
const windowLayers = [
  'boot',
  'views',
  'frame',
  'operations',
  'features',
  'transfer',
  'kit',
  'core',
].map((layer) => `${mainWindow}/${layer}`);
/**
 * Pages get single modules of `base`; the folder as a whole is open to programs.
 */
const forPages = [
  'app/renderer/shared',
  'app/bridge',
  'app/static',
  'protocol',
  'markdown',
  'base/compareNames',
  'base/personColour',
  'base/plainPhoneNumber',
  'base/fileKinds',
  'base/outage',
  'base/sizeText',
  'base/speedMeter',
];
const forPrograms = ['base', 'protocol'];

/** Folder or file → what it may import beside itself. The first that holds a file counts; "*" is any one name. */
const layers = [
  [`${mainWindow}/boot/routes.ts`, [...windowLayers, 'resting', ...forPages]],
  [`${mainWindow}/views/*`, [`${mainWindow}/views/recipe`, ...windowLayers.slice(2), ...forPages]],
  ...windowLayers.map((layer, index) => [layer, [...windowLayers.slice(index), ...forPages]]),
  [mainWindow, forPages],
  ['app/renderer/common/*', forPages],
  ['app/renderer/shared', forPages],
  ['app/bridge', ['protocol']],
  ['app/launcher', forPrograms],
  ['app/main', ['app/bridge', 'app/native/api', 'app/shell', ...forPrograms]],
  ['app/native', forPrograms],
  ['app/shell', ['base']],
  ['companions', ['app/shell', 'app/static', ...forPrograms]],
  ['service/service.ts', ['service', 'resting/service', ...forPrograms]],
  ['service', [...forPrograms, 'markdown']],
  ['resting/service', ['service', ...forPrograms]],
  ['resting/noteview', ['resting/isOldIE', ...forPages]],
  ['resting', [...windowLayers.slice(5), ...forPages]],
  ['protocol/frames', forPrograms],
  ['protocol', []],
  ['base', []],
  ['markdown', ['base/escapeMarkup']],
];

/** An ESLint rule: imports go down the layers and never up, and none climbs far by "../". */
export const layersRule = {
  create(context) {
    const file = relative(root, context.filename).replaceAll('\\', '/');
    const [own, allowed] = layerOf(file);
    const check = ({ source }) => {
      // A template has no value, so its text before the first `${` counts:
      // `../views/${name}/index.ts` is judged as `../views/`. An export without a source gives
      // undefined and is passed over.
      const name = source?.quasis?.[0].value.cooked ?? source?.value;
      const target = typeof name === 'string' && targetOf(name, file);
      if (!own || !target) return;
      // The closing slashes make whole names match: `app/static` covers `app/static/icons` but
      // wouldn't cover `app/statics`.
      if (![own, ...allowed].some((folder) => `${target}/`.startsWith(`${folder}/`))) {
        context.report({ node: source, message: `${own} must not import ${target}.` });
      } else if (name.startsWith('../../../')) {
        context.report({ node: source, message: 'Use an alias of tsconfig.json.' });
      }
    };
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      TSImportType: check,
      ExportAllDeclaration: check,
      ExportNamedDeclaration: check,
    };
  },
};

function layerOf(file) {
  for (const [folder, allowed] of layers) {
    // What matched becomes the layer, not the pattern: a file in `views/disk` belongs to
    // `app/renderer/app/views/disk`, so another view is foreign to it.
    const own = file.match(new RegExp(`^${folder.replace('*', '[^/]+')}(?=/|$)`))?.[0];
    if (own) return [own, allowed];
  }
  return [];
}

/** The path below the root that an import names; none for a package. */
function targetOf(name, file) {
  // From `app/renderer/app/kit/some.ts`, `../views/disk` becomes `app/renderer/app/views/disk`.
  if (name.startsWith('.')) return posix.join(posix.dirname(file), name);
  const [alias, ...rest] = name.split('/');
  const folder = paths[`${alias}/*`]?.[0].slice(0, -2);
  return folder && posix.join(folder, ...rest);
}
