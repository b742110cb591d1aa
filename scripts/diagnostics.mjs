// Says what the assistant's latest requests took and how they ended, and records a conversation on request.

import { build } from './build.mjs'
import { main, run, setUp } from './setup.mjs'

await main(() => {
  setUp()
  build()
  run('node', ['dist/main/diagnostics.js', ...process.argv.slice(2)])
})
