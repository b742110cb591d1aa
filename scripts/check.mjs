// Types, lint, format, import directions and what loads first: everything that can be said without running the
// program.

import { main, run, setUp } from './setup.mjs'

await main(() => {
  setUp()
  run('npx', ['tsc'])
  run('npx', ['tsc', '-p', 'tsconfig.pages.json'])
  run('npx', ['oxlint', '--type-aware', '--report-unused-disable-directives-severity', 'error'])
  run('npx', ['oxfmt', '--check'])
  run('node', ['scripts/check-imports.mjs'])
  run('node', ['scripts/check-texts.mjs'])
  run('node', ['scripts/check-entry.mjs'])
})
