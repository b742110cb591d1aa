// What a test makes the program say is only worth reading when that test fails: then it is printed, else thousands of lines
// would hide which test it was.

import { format } from 'node:util'
import { beforeEach } from 'vitest'

const { error: print } = console
let said: string[] = []

for (const name of ['debug', 'error', 'info', 'log', 'warn'] as const)
  console[name] = (...words: unknown[]) => void said.push(format(...words))

beforeEach(({ onTestFailed }) => {
  // What was said before it, while all of them were prepared, belongs to the first.
  const own = said
  onTestFailed(() => {
    if (own.length > 0) print(own.join('\n'))
  })
  return () => {
    said = []
  }
})
