// What settling a chapter costs when the ledger of a long novel is full.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  const compiled = await compile(join(import.meta.dirname, 'settlement.ts'))
  const { measureSettlement } = await import(pathToFileURL(compiled).href)
  return measureSettlement()
}
