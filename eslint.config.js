/*
 * Sets the lint rules for the whole repository and uses import restrictions to keep its layers
 * apart. The shared presets come first, then entries whose `files` globs narrow them to parts of
 * `src`. When several entries match a file and set the same rule, the last one replaces the
 * options of the earlier ones, so patterns are not merged. This makes the order of the entries
 * part of their meaning.
 */
import js from '@eslint/js'
import prettier from 'eslint-config-prettier'
import tailwind from 'eslint-plugin-better-tailwindcss'
import vue from 'eslint-plugin-vue'
import globals from 'globals'
import ts from 'typescript-eslint'

/**
 * The negative lookahead makes this match `@/settings/logs/logs` but not `@/core/user`. Relative
 * paths and packages don't start with `@/`, so this pattern lets them through.
 */
const fromCore = {
  regex: '^@/(?!(core|ui|shell)/)',
  message: 'Everything stands on core/: it imports only from core/, ui/ and shell/.',
}

/**
 * Both globs are tested against the import path as written, so an import of `../screens/Lamp.vue`
 * is caught.
 */
const screens = {
  group: ['**/screens/*', '**/screens/**/*.vue'],
  message: 'Only routes.ts and App.vue import screens, so that each loads when it is first needed.',
}

/**
 * `prettier` has to stay last, because it switches off formatting rules that the presets before it
 * turn on. The entry for `transport.ts` lists `fromCore` again, since its options replace those of
 * the general core entry.
 */
export default ts.config(
  { ignores: ['dist', 'look', 'node_modules', 'public', 'test-results'] },
  js.configs.recommended,
  ...ts.configs.recommended,
  ...vue.configs['flat/recommended'],
  {
    languageOptions: {
      globals: { ...globals.browser, ...globals.node },
      parserOptions: { parser: ts.parser, extraFileExtensions: ['.vue'] },
    },
    rules: {
      'no-undef': 'off',
      'vue/multi-word-component-names': 'off',
      'vue/require-default-prop': 'off',
      'vue/no-v-html': 'error',
      'vue/block-order': ['error', { order: ['script', 'template', 'style'] }],
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', ignoreRestSiblings: true },
      ],
    },
  },
  {
    files: ['src/**/*.{ts,vue}'],
    plugins: { 'better-tailwindcss': tailwind },
    settings: { 'better-tailwindcss': { entryPoint: 'src/ui/theme.css' } },
    rules: {
      'better-tailwindcss/no-unknown-classes': ['error', { ignore: ['dark'] }],
      'better-tailwindcss/no-conflicting-classes': 'error',
    },
  },
  {
    files: ['src/**/*.{ts,vue}'],
    ignores: ['src/**/routes.ts', 'src/App.vue', 'src/**/*.test.ts', 'src/**/screens/**'],
    rules: { 'no-restricted-imports': ['error', { patterns: [screens] }] },
  },
  {
    files: ['src/ui/**/*.{ts,vue}'],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              regex: '^(@/(?!ui/)|\\.\\./(?!ui/))',
              message: 'The kit knows neither stores nor the hub: it imports only from ui/.',
            },
          ],
        },
      ],
    },
  },
  {
    files: ['src/core/**/*.{ts,vue}'],
    ignores: ['src/**/*.test.ts'],
    rules: {
      // This rule does the same as `no-restricted-imports`. That one is already set for screens,
      // and setting it again would replace its patterns.
      '@typescript-eslint/no-restricted-imports': ['error', { patterns: [fromCore] }],
    },
  },
  {
    files: ['src/core/transport.ts'],
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        {
          patterns: [
            fromCore,
            {
              regex: '/use\\w+Store$',
              message: 'Every store stands on the transport: they hand it what it needs.',
            },
          ],
        },
      ],
    },
  },
  prettier,
)
