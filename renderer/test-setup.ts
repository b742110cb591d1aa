import { configure } from '@testing-library/dom'
import { afterEach, expect } from 'vitest'
import { hearDevWarnings } from './kit/messages/development.ts'

// What is waited for is there in a moment, unless the machine has other things to do.
configure({ asyncUtilTimeout: 20_000 })

const warnings: string[] = []
hearDevWarnings((warning) => warnings.push(warning))

/** What the kit has warned of so far, for a test that provokes it. */
export const provokedWarnings = (): string[] => warnings.splice(0)

// A dialog without a name, or a plugin that does nothing, is a fault of the page that has it.
afterEach(() => expect(provokedWarnings()).toEqual([]))
