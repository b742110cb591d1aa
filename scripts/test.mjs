// Proves the program: checks, build, then every test. Its last line reads "N passed, N failed", also when a
// check or the build failed and no test could run.
// Arguments go to vitest, so `npm test -- main/runtime` runs one folder.

import { main, run, setUp, SetUpError } from './setup.mjs'

await main(() => {
  setUp()
  const chosen = process.argv.slice(2)
  const isBuilt = succeeds(() => {
    if (!chosen.length) run('node', ['scripts/check.mjs'])
    run('node', ['scripts/build.mjs'])
  })
  if (!isBuilt) console.log('\n0 passed, 1 failed')
  if (!isBuilt || !succeeds(() => run('npx', ['vitest', 'run', ...chosen]))) process.exitCode = 1
})

/** The command has said itself what was wrong. */
function succeeds(commands) {
  try {
    commands()
    return true
  } catch (error) {
    if (error instanceof SetUpError) return false
    throw error
  }
}
