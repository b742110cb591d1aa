// Proves the program: checks, build, then every test. Its last line reads "N passed, N failed".
// Arguments go to vitest, so `npm test -- main/runtime` runs one folder.
import { main, run, setUp } from './setup.mjs'

await main(() => {
  setUp()
  const chosen = process.argv.slice(2)
  if (!chosen.length) run('node', ['scripts/check.mjs'])
  run('node', ['scripts/build.mjs'])
  run('npx', ['vitest', 'run', ...chosen])
})
