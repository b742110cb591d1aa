// What it costs to find passages that a model has copied inexactly.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const compiled = await compile(join(import.meta.dirname, 'edits.ts'))
  const { measureEdits } = await import(pathToFileURL(compiled).href)
  return measureEdits()
}
