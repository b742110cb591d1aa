// What it costs to know how a late chapter of a long novel begins.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const compiled = await compile(join(import.meta.dirname, 'scene.ts'))
  const { measureScene } = await import(pathToFileURL(compiled).href)
  return measureScene()
}
