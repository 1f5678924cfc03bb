/*
 * Sets the lint rules for the whole repository: the recommended sets for TypeScript and Vue first,
 * then the project's own entries, narrowed by folder. Three rules come from the build folder and
 * are registered as the plug-in "zyvo"; they check layers, spans and places. Many of the other
 * restrictions steer code in the renderer to a shared helper, which the message names.
 */
import vue from 'eslint-plugin-vue';
import typescript from 'typescript-eslint';
import { layersRule } from './build/layers.js';
import { placeRule } from './build/placeRule.js';
import { spansRule } from './build/spansRule.js';

/**
 * Order matters: where two entries match a file and set the same rule, the later one wins with its
 * whole list of options. A second no-restricted-syntax entry for app/renderer/app would therefore
 * replace the three selectors, so new ones belong in the same list. The promise rules need type
 * information, hence the project setting beside them; their pattern asks for at least one folder,
 * which leaves out files at the root. Test files don't get the "zyvo" plug-in, so the entries with
 * zyvo/place must leave them out too.
 */
export default typescript.config(
  { ignores: ['out/**', 'node_modules/**', 'protocol/generated/**'] },
  ...typescript.configs.recommended,
  ...vue.configs['flat/essential'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: typescript.parser } },
  },
  {
    rules: {
      'no-console': 'off',
      'vue/multi-word-component-names': 'off',
      '@typescript-eslint/no-explicit-any': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_' }],
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  {
    files: ['*/**/*.{ts,vue}'],
    languageOptions: {
      parserOptions: { project: './tsconfig.json', extraFileExtensions: ['.vue'] },
    },
    rules: {
      '@typescript-eslint/await-thenable': 'error',
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/no-misused-promises': 'error',
    },
  },
  {
    // Tests may put both ends of a road together.
    ignores: ['**/*.test.ts', '**/testing.ts', '**/testing/**'],
    plugins: { zyvo: { rules: { layers: layersRule, place: placeRule, spans: spansRule } } },
    rules: { 'zyvo/layers': 'error', 'zyvo/spans': 'error' },
  },
  {
    files: ['app/renderer/**/*.vue'],
    ignores: ['app/renderer/shared/ui/TickBox.vue'],
    rules: {
      'vue/no-restricted-html-elements': [
        'error',
        { element: 'select', message: 'Use ZvDropChoice.' },
      ],
      'vue/no-restricted-static-attribute': [
        'error',
        { key: 'type', value: 'checkbox', message: 'Use TickBox.' },
      ],
    },
  },
  {
    files: ['app/renderer/app/**'],
    rules: {
      'no-restricted-syntax': [
        'error',
        {
          selector: 'AwaitExpression > ImportExpression[source.value=/\\.vue$/]',
          message: 'Wait by inSameEvent: else the dialog comes without the keyboard.',
        },
        {
          selector:
            'MemberExpression[object.property.name="relq"][property.name="invoke"], MemberExpression[object.callee.name="bridge"][property.name="sdk"]',
          message: 'Ask by shared/requests, which shows what takes long and sends a change once.',
        },
        {
          selector:
            'CallExpression[callee.object.name="zvToast"] CallExpression[callee.name="failureText"]',
          message: 'Tell by tellFailure or tellOfFailure, which also offer the way on.',
        },
      ],
    },
  },
  {
    files: ['app/renderer/app/**'],
    ignores: ['**/*.test.ts', 'app/renderer/app/core/accountTable.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          name: 'dexie',
          allowTypeImports: true,
          message: 'Tables belong to an account of one service: open them by core/accountTable.',
        },
      ],
    },
  },
  {
    files: ['app/renderer/app/{views,frame}/**'],
    ignores: ['**/*.test.ts'],
    rules: { 'zyvo/place': 'error' },
  },
  {
    files: ['app/renderer/app/{operations,features,transfer,kit,core}/**'],
    ignores: ['**/*.test.ts', 'app/renderer/app/core/place.ts'],
    rules: { 'zyvo/place': ['error', { belowViews: true }] },
  },
);
