// Says how fast the hot paths are, each against the bare alternative in the same run. Every file in bench/
// measures one subject; its `run` answers the lines. `npm run bench -- chapters` runs that file alone.
import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from './build.mjs'
import { main, root, setUp } from './setup.mjs'

await main(async () => {
  const chosen = process.argv.slice(2).filter((argument) => !argument.startsWith('--'))
  const asJson = process.argv.includes('--json')
  setUp()
  build()
  const folder = join(root, 'scripts', 'bench')
  for (const file of readdirSync(folder).filter((name) => name.endsWith('.mjs'))) {
    if (chosen.length && !chosen.includes(basename(file, '.mjs'))) continue
    const { run } = await import(pathToFileURL(join(folder, file)).href)
    for (const { name, ratio, target, atLeast = false } of await run()) {
      const rounded = Number(ratio.toFixed(3))
      const line = { name, ratio: rounded, target, atLeast }
      console.log(
        asJson ? JSON.stringify(line) : `${name} ${rounded} target ${atLeast ? '>=' : '<='} ${target}`,
      )
    }
  }
})
