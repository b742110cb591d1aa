import { expect, test } from 'vitest'
import { unansweredPorts } from './runtime/index.ts'
import './subsystems.ts'

/** Asked of helpers, reviews, hosted batches, official books and sync. Whoever builds one of them strikes it out. */
const WAITING = [
  'findHostedBatch',
  'listAiProposals',
  'listNonTerminalHostedBatchIds',
  'listOfficialReports',
  'projectHostedNotification',
  'readOfficialTemplate',
  'readOfficialTemplates',
]

test('every question that one subject asks another is answered, unless its subject is still to come', () => {
  expect(unansweredPorts()).toEqual(WAITING)
})
