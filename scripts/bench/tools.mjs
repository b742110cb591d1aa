// What it costs a run that its calls are judged, asked for, and kept in order.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const compiled = await compile(join(import.meta.dirname, 'tools.ts'))
  const { measureTools } = await import(pathToFileURL(compiled).href)
  return measureTools()
}
