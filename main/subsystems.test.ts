import { expect, test } from 'vitest'
import { unansweredPorts } from './runtime/index.ts'
import './subsystems.ts'

/** What is still to come. Whoever builds one of them strikes it out. */
const WAITING = ['listAiProposals']

test('every question that one subject asks another is answered, unless its subject is still to come', () => {
  expect(unansweredPorts()).toEqual(WAITING)
})
