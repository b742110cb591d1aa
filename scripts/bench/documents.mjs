// What it costs the assistant to find its way in a long novel.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const compiled = await compile(join(import.meta.dirname, 'documents.ts'))
  const { measureDocuments } = await import(pathToFileURL(compiled).href)
  return measureDocuments()
}
