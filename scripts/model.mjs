// A model that says what a script tells it, so that the assistant can be tried without a network.

import { resolve } from 'node:path'
import { compile } from './compile.mjs'
import { main, run, setUp } from './setup.mjs'

await main(async () => {
  setUp()
  const [script, ...others] = process.argv.slice(2)
  // npm runs scripts in the project's folder, but a name is meant where it was typed.
  const files = script ? [resolve(process.env.INIT_CWD ?? '', script)] : []
  run('node', [await compile('backend/models/command.ts'), ...files, ...others])
})
