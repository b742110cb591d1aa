// Says how fast the hot paths are, each against the bare alternative in the same run. Every file that lies directly in
// one of the folders below measures one subject; its `run` answers the lines. `npm run bench -- chapters` runs that
// file alone.

import { readdirSync } from 'node:fs'
import { join, parse } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from './build.mjs'
import { compile } from './compile.mjs'
import { main, root, setUp } from './setup.mjs'

const FOLDERS = ['main-process', 'pages', 'program']

/** A subject in TypeScript lists in `programs` what it starts as a process or thread; `run` learns where each lies. */
async function measure(file) {
  const module = file.endsWith('.ts') ? await compile(file) : file
  const { programs = [], run } = await import(pathToFileURL(module).href)
  const compiled = []
  for (const program of programs) compiled.push(await compile(program))
  return await run(...compiled)
}

await main(async () => {
  const chosen = process.argv.slice(2).filter((argument) => !argument.startsWith('--'))
  const asJson = process.argv.includes('--json')
  setUp()
  build()
  const subjects = FOLDERS.flatMap((folder) =>
    readdirSync(join(root, 'scripts/bench', folder), { withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name)),
  )
  for (const file of subjects) {
    if (chosen.length && !chosen.includes(parse(file).name)) continue
    for (const { name, ratio, target, atLeast = false } of await measure(file)) {
      const rounded = Number(ratio.toFixed(3))
      const line = { name, ratio: rounded, target, atLeast }
      console.log(
        asJson ? JSON.stringify(line) : `${name} ${rounded} target ${atLeast ? '>=' : '<='} ${target}`,
      )
    }
  }
})
