// What the frame around every subject costs: the start, a request, a push, a write, the opening of an account.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const bareHost = await compile(join(import.meta.dirname, 'bare-host.ts'))
  const compiled = await compile(join(import.meta.dirname, 'frame.ts'))
  const { measureFrame } = await import(pathToFileURL(compiled).href)
  return await measureFrame(bareHost)
}
