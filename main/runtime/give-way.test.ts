/*
 * Checks, with a stopped clock and a rest that ends on demand, that typing holds work back, that a
 * key lets the first waiter go, and that the end of the rest frees the others.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { systemEnv } from './env.ts'
import { giveWay, noteKey } from './give-way.ts'

test('while somebody types, one piece of work goes on behind each key, and none waits for ever', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  // At a constant 0 the last key is 0 ms old, below TYPING_MS, so giveWay() waits.
  vi.spyOn(systemEnv, 'monotonic').mockReturnValue(0)
  let endRest = () => {}
  const rest = new Promise<void>((resolve) => (endRest = resolve))
  vi.spyOn(systemEnv, 'sleep').mockReturnValue(rest)
  const done: string[] = []
  const work = async (name: string) => {
    await giveWay()
    done.push(name)
  }
  const settle = async () => {
    for (let turn = 0; turn < 5; turn++) await nextTurn()
  }
  noteKey()
  for (const name of ['first', 'second', 'third']) void work(name)
  await settle()
  expect(done).toEqual([])
  noteKey()
  await settle()
  expect(done).toEqual(['first'])
  endRest()
  await settle()
  expect(done).toEqual(['first', 'second', 'third'])
})
