import prettier from 'eslint-config-prettier'
import vue from 'eslint-plugin-vue'
import { defineConfig } from 'eslint/config'
import ts from 'typescript-eslint'
import { projectRules } from './scripts/lintRules.js'

/** Only the platform layer uses these browser APIs; other code calls the platform layer. */
const platformOnly = [
  'localStorage',
  'sessionStorage',
  'history',
  'fetch',
  'XMLHttpRequest',
  'indexedDB',
  'alert',
  'confirm',
  'prompt',
]

const packedMembers = {
  selector: 'ObjectExpression > SpreadElement > ObjectExpression',
  message: 'Name the members one by one: one sees what a record holds, and types find a misspelt one.',
}
const packedLines = {
  selector: 'VariableDeclarator[id.type="ArrayPattern"][init.type="ArrayExpression"]',
  message: 'Give each its own line.',
}
const lookbehind = {
  selector: 'Literal[regex.pattern=/\\(\\?<[=!]/]',
  message: 'iPhones before iOS 16.4 fail on a lookbehind.',
}

export default defineConfig(
  { ignores: ['dist', 'data', 'node_modules', '.cache'] },
  ts.configs.recommended,
  vue.configs['flat/recommended'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: ts.parser } },
  },
  {
    plugins: { project: projectRules },
    rules: {
      'project/imports-in-order': 'error',
      'no-undef': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/no-v-html': 'error',
      eqeqeq: ['error', 'always', { null: 'ignore' }],
    },
  },
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['src/platform/**', '**/*.test.ts'],
    rules: { 'no-restricted-globals': ['error', ...platformOnly] },
  },
  {
    files: ['src/**/*.{ts,vue}', 'backend/**/*.ts', 'tests/**/*.ts', 'scripts/**/*.ts'],
    languageOptions: { parserOptions: { projectService: true, extraFileExtensions: ['.vue'] } },
    rules: { 'project/one-case': 'error', '@typescript-eslint/no-floating-promises': 'error' },
  },
  {
    rules: {
      'no-restricted-syntax': ['error', packedMembers, packedLines],
      'vue/no-restricted-syntax': ['error', packedMembers, packedLines],
    },
  },
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['**/*.test.ts'],
    rules: { 'no-restricted-syntax': ['error', packedMembers, packedLines, lookbehind] },
  },
  {
    files: ['src/**/*.{ts,vue}', 'backend/**/*.ts'],
    ignores: ['src/pageTable.ts', 'src/routes.ts', '**/*.test.ts'],
    rules: { 'project/known-pages': 'error' },
  },
  {
    files: ['src/**/*.vue'],
    rules: {
      'project/no-list-in-not': 'error',
      'project/own-elements': 'error',
      'project/sizes-in-steps': 'error',
    },
  },
  {
    // Pages load data with `useQuery`, save with `useMutation`, and name endpoints instead of URLs.
    files: ['src/**/*.{ts,vue}'],
    ignores: ['src/utils/**', 'src/platform/**', '**/*.test.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          paths: [
            { name: '@/utils/request', importNames: ['request'], message: 'Use `call` with an endpoint.' },
            {
              name: '@/platform/http',
              importNames: ['httpRequest'],
              message: 'Use `call` with an endpoint.',
            },
          ],
        },
      ],
    },
  },
  prettier,
)
