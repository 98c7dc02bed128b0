import { readdirSync } from 'node:fs'
import stylistic from '@stylistic/eslint-plugin'
import { defineConfig } from 'eslint/config'
import tseslint from 'typescript-eslint'
import vue from 'eslint-plugin-vue'

/** The server's folders. Each may import only from those that come before it in this list. */
const serverFolders = [
  'server/data',
  'server/requests',
  'server/uploads',
  'server/accounts',
  'server/ledger',
  'server/goods',
  'server/sms',
  'server/parties',
  'server/trade',
  'server/finance',
  'server/claims',
  'server/reserve',
  'server/stock',
  'server/sales',
  'server/purchases',
  'server/promotions',
  'server/mall',
  'server/print',
  'server/stat',
  'server/system',
  'server/templates',
  'server/stores',
  'server/serving',
  'server/seed',
]

const missingFolder = readdirSync(`${import.meta.dirname}/server`, { withFileTypes: true }).find(entry =>
  entry.isDirectory() && entry.name !== 'testing' && !serverFolders.includes(`server/${entry.name}`))
if (missingFolder) throw new Error(`server/${missingFolder.name} is missing in serverFolders.`)

/** The folders from which each folder may import, besides itself: imports run downwards only. */
const importable = {
  'model': [],
  ...Object.fromEntries(serverFolders.map((folder, index) => [folder, ['model', ...serverFolders.slice(0, index)]])),
  'src/utils': ['model'],
  'src/runtime': ['model', 'src/utils', 'src/static'],
  'src/device': ['model', 'src/utils', 'src/runtime'],
  'src/datas': ['model', 'src/utils', 'src/runtime', 'src/device'],
  'src/app': ['model', 'src/utils', 'src/runtime', 'src/device', 'src/datas', 'src/static'],
  'src/components': ['model', 'src/utils', 'src/runtime', 'src/device', 'src/datas', 'src/app', 'src/static'],
  'src/guests': ['model', 'src/utils', 'src/runtime', 'src/app', 'src/components', 'src/static'],
  'src/pages': ['model', 'src/utils', 'src/runtime', 'src/device', 'src/datas', 'src/app', 'src/components', 'src/static'],
}

const restrictImports = (files, folders, ignores = []) => ({
  files: [files],
  ignores: ['**/*.test.ts', ...ignores],
  rules: {
    'no-restricted-imports': ['error', {
      patterns: [
        { regex: `^#(?!(${folders.join('|')})/)`, message: 'Imports run downwards only: see CONTRIBUTING.md, "Folders".' },
        { regex: '^\\.\\./(?!(\\.\\./)?parts/|[^/]+$)', message: 'Start from the top folder: #src/…, #server/…, #model/….' },
        { regex: '^vant$', message: "Import the one control, such as 'vant/es/popup': the first visit loads no others." },
      ],
    }],
  },
})

export default defineConfig(
  { ignores: ['dist', 'data', '.cache', 'node_modules', 'android', 'ios'] },
  tseslint.configs.recommended,
  vue.configs['flat/essential'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: tseslint.parser } },
  },
  {
    files: ['**/*.{ts,vue}'],
    languageOptions: { parserOptions: { projectService: true, extraFileExtensions: ['.vue'] } },
    rules: { '@typescript-eslint/no-floating-promises': 'error' },
  },
  {
    plugins: { '@stylistic': stylistic },
    rules: {
      ...stylistic.configs.customize({ braceStyle: '1tbs' }).rules,
      '@stylistic/arrow-parens': ['error', 'as-needed'],
      '@stylistic/quotes': ['error', 'single', { avoidEscape: true, allowTemplateLiterals: 'always' }],
      '@stylistic/list-style': 'off',
      '@stylistic/max-len': ['error', {
        code: 140, ignoreStrings: true, ignoreTemplateLiterals: true, ignoreRegExpLiterals: true, ignoreUrls: true,
      }],
      '@stylistic/max-statements-per-line': 'off',
      '@stylistic/multiline-ternary': 'off',
      '@stylistic/no-mixed-operators': 'off',
      '@stylistic/quote-props': 'off',
      'vue/multi-word-component-names': 'off',
      '@typescript-eslint/no-non-null-assertion': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_' }],
      'eqeqeq': 'error',
      'no-duplicate-imports': 'error',
      'no-restricted-syntax': ['error', {
        selector: 'TSAsExpression > TSAsExpression',
        message: 'A cast through unknown silences the compiler: read the value with a function that proves its type.',
      }],
    },
  },
  // A page may not import from another page's folder.
  Object.entries(importable).map(([folder, folders]) =>
    restrictImports(`${folder}/**/*.{ts,vue}`, [...folders, folder].filter(name => name !== 'src/pages'))),
)
