// Finds texts that a language lacks, and texts whose placeholders differ from the Chinese ones, which define
// the catalogue.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { runnerImport } from 'vite'
import { root } from './setup.mjs'

const SOURCE = 'zh-CN'
const folder = join(root, 'renderer/shell/i18n/texts')

async function catalogueOf(language) {
  const { module } = await runnerImport(join(folder, language, 'index.ts'), { configFile: false })
  return module.default
}

const placeholders = (text) =>
  [...new Set(text.match(/\{\w+\}/g))].sort((one, other) => one.localeCompare(other)).join(' ')

const source = await catalogueOf(SOURCE)
const faults = []
for (const language of readdirSync(folder).filter((name) => name !== SOURCE)) {
  const texts = await catalogueOf(language)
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
if (faults.length) {
  console.error(faults.join('\n'))
  process.exitCode = 1
}
