import { create, type Font } from 'fontkit'
import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import subsetFont from 'subset-font'
import type { Plugin } from 'vite'

const wholeFont = '@material-symbols/font-400/material-symbols-rounded.woff2'
const moduleId = 'virtual:program-icons'
const letters = 'abcdefghijklmnopqrstuvwxyz0123456789_'

/**
 * Provides the icon font as a module. A build only contains the subset of icons whose names occur
 * in `folders`, because a slow tablet takes long to load all four thousand. One of the folders is
 * `hub`, so that the icons of an ordinary home are included. During development, the module is the
 * whole font.
 */
export function programIcons(...folders: string[]): Plugin {
  let isBuild = false
  return {
    name: 'program-icons',
    configResolved({ command }) {
      isBuild = command === 'build' && folders.length > 0
    },
    resolveId: (id) => (id === moduleId ? `\0${id}` : undefined),
    async load(id) {
      if (id !== `\0${moduleId}`) return undefined
      if (!isBuild) return `export { default } from '${wholeFont}'; export const names = ''`
      const { names, source } = await createFontSubset(new Set(folders.flatMap(wordsIn)))
      const font = this.emitFile({ type: 'asset', name: 'icons.woff2', source })
      return `export default import.meta.ROLLUP_FILE_URL_${font}; export const names = '${names}'`
    },
  }
}

function wordsIn(folder: string) {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(
    (file) => /\.(vue|ts)$/.test(file) && !/\.test\.ts$|locales/.test(file),
  )
  return files.flatMap(
    (file) => readFileSync(join(folder, file), 'utf8').match(/\b[a-z0-9_]{2,}\b/g) ?? [],
  )
}

/**
 * Returns the subset of the font with the icons that are named in `words`. The font draws the name
 * of an icon as a single glyph (a ligature), but `subsetFont` only takes characters. So this looks
 * up the character that each of these glyphs also has.
 */
async function createFontSubset(words: Set<string>) {
  const file = readFileSync(createRequire(import.meta.url).resolve(wholeFont))
  const font = create(file) as Font
  const characters = new Map(
    font.characterSet.map((code) => [font.glyphForCodePoint(code).id, String.fromCodePoint(code)]),
  )
  const icons = new Map<string, string>()
  for (const word of words) {
    const { glyphs } = font.layout(word)
    const character = glyphs.length === 1 && characters.get(glyphs[0]!.id)
    if (character) icons.set(word, character)
  }
  return {
    names: [...icons.keys()].join(' '),
    source: await subsetFont(file, letters + [...icons.values()].join(''), {
      targetFormat: 'woff2',
      noLayoutClosure: true,
    }),
  }
}
