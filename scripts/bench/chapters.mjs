// What a chapter costs its author: opening it, a key in it, the moments when its text is stored, and the start
// after a crash.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const compiled = await compile(join(import.meta.dirname, 'chapters.ts'))
  const { measureChapters } = await import(pathToFileURL(compiled).href)
  return await measureChapters()
}
