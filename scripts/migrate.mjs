// Brings the account database in a file to the current schema and says what it did.

import { resolve } from 'node:path'
import { build } from './build.mjs'
import { main, run, setUp } from './setup.mjs'

await main(() => {
  setUp()
  build()
  // npm runs scripts in the project's folder, but a name is meant where it was typed.
  const files = process.argv.slice(2).map((file) => resolve(process.env.INIT_CWD ?? '', file))
  run('node', ['dist/main/migrate.js', ...files])
})
