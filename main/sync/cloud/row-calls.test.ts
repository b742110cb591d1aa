/*
 * Runs `delete` of the real row calls against an in-memory service that records what reaches it.
 */
import { createRouterTransport } from '@connectrpc/connect'
import { expect, test } from 'vitest'
import { MetadataService } from '../../../proto/index.ts'
import { createRowCalls } from './row-calls.ts'

test('a service that knows one cursor alone hears of the text that was read least', async () => {
  const heard: string[] = []
  const transport = createRouterTransport(({ service }) => {
    service(MetadataService, {
      startContentDeletion: ({ knownCursor, seenCursor, commandId, entityType, targetId }) => {
        heard.push(knownCursor, seenCursor)
        return { commandId, entityType, targetId, stage: 'complete' }
      },
    })
  })
  const calls = createRowCalls(transport, async (send) => await send({}))
  // The cursors differ in length on purpose: compared as text, '100' would come before '9' and
  // '25'.
  const texts = { one: '100', two: '9', three: '25' }
  const deletion = { id: 'd', kind: 'project' as const, targetId: 'novel', attempts: 0, ownUpdateIds: [] }
  await calls.delete(
    'desk',
    { ...deletion, knownCursor: '30', textCursors: texts },
    { datasetIncarnation: 'a', syncGeneration: 1, gcEpoch: 1 },
  )
  // '9' is the least of '30', '100', '9' and '25', while the deletion's own '30' arrives unchanged
  // as the seen cursor.
  expect(heard).toEqual(['9', '30'])
})
