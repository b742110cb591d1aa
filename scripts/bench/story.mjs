// What the story ledger costs a long novel.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const compiled = await compile(join(import.meta.dirname, 'story.ts'))
  const { measureStory } = await import(pathToFileURL(compiled).href)
  return measureStory()
}
