import { expect, test } from 'vitest'
import { unansweredPorts } from './runtime/index.ts'
import './subsystems.ts'

/** Asked of helpers, reviews, hosted batches and sync. Whoever builds one of them strikes it out. */
const WAITING = [
  'findHostedBatch',
  'listAiProposals',
  'listNonTerminalHostedBatchIds',
  'projectHostedNotification',
]

test('every question that one subject asks another is answered, unless its subject is still to come', () => {
  expect(unansweredPorts()).toEqual(WAITING)
})
