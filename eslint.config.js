import { defineConfig } from 'eslint/config'
import tseslint from 'typescript-eslint'
import vue from 'eslint-plugin-vue'

/** Imports run downwards only: each room lists the rooms it must not reach up to. */
const above = {
  'model': ['#src/*', '#server/*'],
  'server': ['#src/*'],
  'src/utils': ['#server/*', '#src/runtime/*', '#src/device/*', '#src/app/*', '#src/datas/*', '#src/components/*', '#src/pages/*'],
  'src/runtime': ['#server/*', '#src/app/*', '#src/datas/*', '#src/components/*', '#src/pages/*'],
  'src/device': ['#server/*', '#src/app/*', '#src/datas/*', '#src/components/*', '#src/pages/*'],
  'src/datas': ['#server/*', '#src/components/*', '#src/pages/*'],
  'src/app': ['#server/*', '#src/components/*', '#src/pages/*'],
  'src/components': ['#server/*', '#src/pages/*'],
  'src/pages': ['#server/*'],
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
  Object.entries(above).map(([room, group]) => ({
    files: [`${room}/**/*.{ts,vue}`],
    ignores: ['**/*.test.ts'],
    rules: { 'no-restricted-imports': ['error', { patterns: [{ group, message: 'Imports run downwards only.' }] }] },
  })),
)
