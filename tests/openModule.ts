/*
 * Turns a source file into one script and one stylesheet with Vite, without writing to disk, and
 * injects both into a page. Builds are remembered as promises by path, so overlapping calls for
 * the same file share one build.
 */
import type { Page } from '@playwright/test'
import tailwindcss from '@tailwindcss/vite'
import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { programIcons } from '../scripts/programIcons'

const built = new Map<string, Promise<{ script: string; style: string }>>()

/** Bundles one file of the client and runs it in an otherwise empty page of the test's hub. */
export async function openModule(page: Page, file: string) {
  if (!built.has(file)) built.set(file, buildAlone(file))
  const { script, style } = await built.get(file)!
  // This address gives the page the hub's origin without starting the client.
  await page.goto('/config.json')
  if (style) await page.addStyleTag({ content: style })
  await page.addScriptTag({ type: 'module', content: script })
}

async function buildAlone(file: string) {
  const bundle = await build({
    configFile: false,
    publicDir: false,
    logLevel: 'silent',
    plugins: [vue(), tailwindcss(), programIcons()],
    resolve: { alias: { '@': pathOf('../src') } },
    build: {
      write: false,
      rolldownOptions: { input: pathOf(file), output: { codeSplitting: false } },
    },
  })
  // Vite's result may also be a list or a watcher, and neither has `output`.
  if (!('output' in bundle)) throw new Error(`${file} was not built in one piece`)
  const style = bundle.output.find(({ fileName }) => fileName.endsWith('.css'))
  return {
    script: bundle.output[0].code,
    style: style?.type === 'asset' ? String(style.source) : '',
  }
}

const pathOf = (file: string) => fileURLToPath(new URL(file, import.meta.url))
