import { configure } from '@testing-library/dom'
import { afterEach, expect } from 'vitest'
import { hearDevWarnings } from './kit/messages/development.ts'

// What is waited for is there in a moment, unless the machine has other things to do.
configure({ asyncUtilTimeout: 60_000 })

// The browser of the tests has none. These are shared by all that stands for a page of its own.
const locks = new Map<string, Promise<unknown>>()
const lockManager: Pick<LockManager, 'query'> & {
  request: (name: string, hold: () => unknown) => Promise<unknown>
} = {
  request(name, hold) {
    const held = (locks.get(name) ?? Promise.resolve()).then(hold)
    locks.set(name, held)
    return held.finally(() => locks.get(name) === held && locks.delete(name))
  },
  query: async () => ({ held: [...locks.keys()].map((name) => ({ name })) }),
}
Object.defineProperty(navigator, 'locks', { value: lockManager })

const warnings: string[] = []
hearDevWarnings((warning) => warnings.push(warning))

/** What the kit has warned of so far, for a test that provokes it. */
export const provokedWarnings = (): string[] => warnings.splice(0)

// A dialog without a name, or a plugin that does nothing, is a fault of the page that has it.
afterEach(() => expect(provokedWarnings()).toEqual([]))
