// Finds texts that a language lacks, texts that two sections define, and texts whose placeholders differ from the
// Chinese ones, which define the catalogue: on the pages and in the main process. Also keeps the names of buttons in the
// assistant's guide as the pages have them; `--write` takes over what has changed.

import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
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

/** "{count|chapter|chapters}" goes with a number that stands in the same text. */
const hasLostNumber = (text) =>
  [...text.matchAll(/\{(\w+)\|/g)].some(([, name]) => !text.includes(`{${name}}`))

/** What the main process says, in the shape of the pages' texts: each under the path to it. */
async function readMainTexts() {
  const { module } = await runnerImport(join(root, 'main/texts/index.ts'), { configFile: false })
  return Object.fromEntries(
    Object.entries(module.TEXTS).map(([language, texts]) => [language, Object.fromEntries(flat(texts))]),
  )
}

const flat = (texts, path = 'main') =>
  Object.entries(texts).flatMap(([name, text]) =>
    typeof text === 'string' ? [[`${path}.${name}`, text]] : flat(text, `${path}.${name}`),
  )

const files = await readTexts()
const faults = []
const languages = readdirSync(join(folder, FOLDERS[0])).filter((name) => name !== SOURCE)

function compare(language, source, texts) {
  for (const [key, original] of Object.entries(source)) {
    const text = texts[key]
    if (!text) faults.push(`${language}: "${key}" is missing`)
    else if (placeholders(text) !== placeholders(original)) {
      faults.push(
        `${language}: "${key}" has ${placeholders(text) || 'no placeholders'}, not ${placeholders(original) || 'none'}`,
      )
    }
    if (text && hasLostNumber(text)) faults.push(`${language}: "${key}" has a plural without its number`)
  }
  for (const key of Object.keys(texts)) {
    if (!(key in source)) faults.push(`${language}: "${key}" does not exist in ${SOURCE}`)
  }
}

const mainTexts = await readMainTexts()
for (const language of languages) {
  for (const name of FOLDERS)
    compare(
      language,
      files[`/${name}/${SOURCE}/index.ts`].default,
      files[`/${name}/${language}/index.ts`].default,
    )
  compare(language, mainTexts[SOURCE], mainTexts[language])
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
/** The assistant's guide names buttons by their keys. It is read in the main process, which has no texts of the pages. */
const guide = join(root, 'main/tools/guide')
const articles = readdirSync(join(guide, 'articles')).map((name) =>
  readFileSync(join(guide, 'articles', name), 'utf8').replace(/\/\*\*[^]*?\*\//g, ''),
)
const named = [...new Set(articles.flatMap((text) => text.match(/(?<=\{)\w+(\.\w+)+(?=\})/g) ?? []))]
const textsIn = (language) =>
  Object.assign({}, ...FOLDERS.map((name) => files[`/${name}/${language}/index.ts`].default))
const names = Object.fromEntries(
  [SOURCE, ...languages].map((language) => {
    const texts = textsIn(language)
    return [language, Object.fromEntries(named.map((key) => [key, texts[key]]))]
  }),
)
for (const [key, name] of Object.entries(names[SOURCE]))
  if (!name || placeholders(name)) faults.push(`The guide names "${key}", which is no name on the screen`)
const namesFile = join(guide, 'screen-names.json')
const stored = existsSync(namesFile) ? JSON.parse(readFileSync(namesFile, 'utf8')) : {}
if (JSON.stringify(stored) !== JSON.stringify(names)) {
  if (process.argv.includes('--write')) writeFileSync(namesFile, `${JSON.stringify(names, null, 2)}\n`)
  else faults.push('Names in the guide have changed: run `node scripts/check-texts.mjs --write`')
}
if (faults.length) {
  console.error(faults.join('\n'))
  process.exitCode = 1
}
