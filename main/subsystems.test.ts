import { expect, test } from 'vitest'
import { unansweredPorts } from './runtime/index.ts'
import './subsystems.ts'

/** What is still to come. Whoever builds one of them strikes it out. */
const WAITING = ['listAiProposals']
/** Answered only while somebody is signed in: the cycles of sync begin and end with an account. */
const OF_AN_ACCOUNT = ['changeRecorded']

test('every question that one subject asks another is answered, unless its subject is still to come', () => {
  expect(unansweredPorts()).toEqual([...OF_AN_ACCOUNT, ...WAITING])
})
