import { defineConfig } from 'eslint/config'
import tseslint from 'typescript-eslint'
import vue from 'eslint-plugin-vue'

/** Imports run downwards only: what each room may import beside itself. */
const below = {
  'model': [],
  'server': ['model'],
  'src/utils': ['model'],
  'src/runtime': ['model', 'src/utils', 'src/static'],
  'src/device': ['model', 'src/utils', 'src/runtime'],
  'src/datas': ['model', 'src/utils', 'src/runtime', 'src/device'],
  'src/app': ['model', 'src/utils', 'src/runtime', 'src/device', 'src/datas', 'src/static'],
  'src/components': ['model', 'src/utils', 'src/runtime', 'src/device', 'src/datas', 'src/app', 'src/static'],
  'src/pages': ['model', 'src/utils', 'src/runtime', 'src/device', 'src/datas', 'src/app', 'src/components', 'src/static'],
}

export default defineConfig(
  { ignores: ['dist', 'data', '.cache', 'node_modules'] },
  tseslint.configs.recommended,
  vue.configs['flat/essential'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: tseslint.parser } },
  },
  {
    rules: {
      'vue/multi-word-component-names': 'off',
      '@typescript-eslint/no-non-null-assertion': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_' }],
      'eqeqeq': 'error',
      'no-restricted-syntax': ['error', {
        selector: 'TSAsExpression > TSAsExpression',
        message: 'A cast through unknown silences the compiler: read the value with a function that proves its type.',
      }],
    },
  },
  [
    ...Object.entries(below).map(([room, rooms]) => ({ files: `${room}/**/*.{ts,vue}`, room, rooms, outside: '^\\.\\./(?!parts/)' })),
    // A folder among a page's parts builds on the others.
    { files: 'src/pages/**/parts/*/**/*.{ts,vue}', room: 'src/pages', rooms: below['src/pages'], outside: '^\\.\\./\\.\\./' },
  ].map(({ files, room, rooms, outside }) => ({
    files: [files],
    ignores: ['**/*.test.ts'],
    rules: {
      'no-restricted-imports': ['error', {
        patterns: [
          // One page takes nothing out of another's folder.
          { regex: `^#(?!(${[...rooms, room].filter(name => name !== 'src/pages').join('|')})/)`, message: 'Imports run downwards only: see README, "The rooms".' },
          { regex: outside, message: 'Start from the room: #src/…, #server/…, #model/….' },
        ],
      }],
    },
  })),
)
