// Says how fast the hot paths are, each against the bare alternative in the same run. Every file that lies directly in
// one of the folders below measures one subject; its `run` answers the lines. `npm run bench -- chapters` runs that
// file alone.

import { readdirSync } from 'node:fs'
import { join, parse } from 'node:path'
import { build } from './build.mjs'
import { main, root, run, setUp } from './setup.mjs'

const FOLDERS = ['main-process', 'pages', 'program']

await main(async () => {
  const chosen = process.argv.slice(2).filter((argument) => !argument.startsWith('--'))
  const options = process.argv.slice(2).filter((argument) => argument.startsWith('--'))
  setUp()
  build()
  const subjects = FOLDERS.flatMap((folder) =>
    readdirSync(join(root, 'scripts/bench', folder), { withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name)),
  )
  for (const file of subjects)
    if (!chosen.length || chosen.includes(parse(file).name))
      run('node', [join(root, 'scripts/bench/subject.mjs'), file, ...options])
})
