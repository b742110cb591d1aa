// Brings the account database in a file to the current schema and says what it did.
import { build } from './build.mjs'
import { main, run, setUp } from './setup.mjs'

await main(() => {
  setUp()
  build()
  run('node', ['dist/main/migrate.js', ...process.argv.slice(2)])
})
