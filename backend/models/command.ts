// `npm run model -- script.json [port]`: prints the address to enter as a provider, with any key.

import { readFileSync } from 'node:fs'
import type { ModelScript } from './script.ts'
import { startModelServer } from './server.ts'

const [, , file, port] = process.argv
if (!file) throw new Error('Say what the model answers: npm run model -- script.json')
const { url } = await startModelServer(
  JSON.parse(readFileSync(file, 'utf8')) as ModelScript,
  Number(port ?? 0),
)
console.log(url)
