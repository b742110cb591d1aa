/*
 * Pulls one page after cursor '7' from an in-memory service that always claims to have more, and
 * checks where the reader stands afterwards.
 */
import { createRouterTransport } from '@connectrpc/connect'
import { expect, test } from 'vitest'
import { SyncService } from '../../../proto/index.ts'
import { createTextCalls } from './text-calls.ts'

const fence = { datasetIncarnation: 'a', syncGeneration: 1, gcEpoch: 1 }

// The server's own cursor wins ('12' over '9'), then that of the last update ('9'), then the one
// asked from ('7'). Only in that last case has nothing moved, so `hasMore` becomes false.
test.each([
  ['nothing', '', [], '7', false],
  ['nothing, beside what it sends', '', ['8', '9'], '9', true],
  ['where it is', '12', ['8', '9'], '12', true],
])(
  'a server that says %s of how far it has come holds up no chapter',
  async (_what, said, came, cursor, hasMore) => {
    const transport = createRouterTransport(({ service }) => {
      service(SyncService, {
        pullChapterYjsUpdates: () => ({
          updates: came.map((serverCursor) => ({ serverCursor })),
          serverCursor: said,
          hasMore: true,
        }),
      })
    })
    const calls = createTextCalls(transport, async (send) => await send({}))
    const page = await calls.pull('desk', 'one', '7', 100, fence)
    expect([page.cursor, page.hasMore]).toEqual([cursor, hasMore])
  },
)
