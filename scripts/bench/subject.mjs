// Measures one subject and prints its lines. It has a process of its own: what others leave in memory, and what the engine
// has learnt from them, would count in its figures.

import { pathToFileURL } from 'node:url'
import { compile } from '../compile.mjs'

const [file, ...options] = process.argv.slice(2)
// One in TypeScript lists in `programs` what it starts as a process or thread; `run` learns where each lies.
const module = file.endsWith('.ts') ? await compile(file) : file
const { programs = [], run } = await import(pathToFileURL(module).href)
const compiled = []
for (const program of programs) compiled.push(await compile(program))
for (const { name, ratio, target, atLeast = false } of await run(...compiled)) {
  const rounded = Number(ratio.toFixed(3))
  const line = { name, ratio: rounded, target, atLeast }
  console.log(
    options.includes('--json')
      ? JSON.stringify(line)
      : `${name} ${rounded} target ${atLeast ? '>=' : '<='} ${target}`,
  )
}
// Whatever it has left open would hold up all that follow.
process.exit()
