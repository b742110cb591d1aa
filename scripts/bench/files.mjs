// How a manuscript comes in and a novel goes out: the division that an author sees, the write, and the preview of
// an export.
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

export async function run() {
  // The threads are looked for beside the module that starts them.
  await compile('main/novel/import/import-worker.ts')
  await compile('main/novel/export/export-worker.ts')
  const compiled = await compile(join(import.meta.dirname, 'files.ts'))
  const { measureFiles } = await import(pathToFileURL(compiled).href)
  return await measureFiles()
}
