// Finds texts that a language lacks, texts that two sections define, and texts whose placeholders differ from the
// Chinese ones, which define the catalogue.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from './setup.mjs'

const SOURCE = 'zh-CN'
/** The page's catalogue, and the one that comes with the assistant. No key stands in both. */
const FOLDERS = ['texts', 'assistant-texts']
const folder = join(root, 'renderer/shell/i18n')

/** Every file of texts as a module: `/texts/en-US/novel.ts` exports one section, `index.ts` beside it the catalogue. */
async function readTexts() {
  const name = 'virtual:texts'
  const texts = {
    name,
    resolveId: (id) => (id === name ? id : undefined),
    load: (id) => (id === name ? "export default import.meta.glob('/*/*/*.ts', { eager: true })" : undefined),
  }
  const { module } = await runnerImport(name, { configFile: false, root: folder, plugins: [texts] })
  return module.default
}

const placeholders = (text) =>
  [...new Set(text.match(/\{\w+\}/g))].sort((one, other) => one.localeCompare(other)).join(' ')

const files = await readTexts()
const faults = []
const languages = readdirSync(join(folder, FOLDERS[0])).filter((name) => name !== SOURCE)
for (const [name, language] of FOLDERS.flatMap((name) => languages.map((language) => [name, language]))) {
  const source = files[`/${name}/${SOURCE}/index.ts`].default
  const texts = files[`/${name}/${language}/index.ts`].default
  for (const [key, original] of Object.entries(source)) {
    const text = texts[key]
    if (!text) faults.push(`${language}: "${key}" is missing`)
    else if (placeholders(text) !== placeholders(original)) {
      faults.push(
        `${language}: "${key}" has ${placeholders(text) || 'no placeholders'}, not ${placeholders(original) || 'none'}`,
      )
    }
  }
  for (const key of Object.keys(texts)) {
    if (!(key in source)) faults.push(`${language}: "${key}" does not exist in ${SOURCE}`)
  }
}
/** In the catalogue the later of two sections would win, and nobody would see why the other text is not shown. */
const places = new Map()
for (const [file, sections] of Object.entries(files)) {
  if (file.endsWith('/index.ts')) continue
  const [, , language] = file.split('/')
  for (const key of Object.values(sections).flatMap(Object.keys)) {
    const name = `${language}: "${key}"`
    if (places.has(name)) faults.push(`${name} stands in ${places.get(name)} and in ${file}`)
    places.set(name, file)
  }
}
if (faults.length) {
  console.error(faults.join('\n'))
  process.exitCode = 1
}
