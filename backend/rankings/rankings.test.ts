/*
 * Tests the rankings service over real gRPC and HTTP against a backend that is started once for
 * the file. All tests share one catalogue folder, and the backend reads it anew for each request,
 * so a test changes what is published just by writing files. They build on each other in order:
 * the first needs an empty folder, and the second asks for the snapshot that the first has
 * published.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Code, createClient } from '@connectrpc/connect'
import { createGrpcTransport } from '@connectrpc/connect-node'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { RankingsService } from '../../proto/index.ts'
import { TestCloud } from '../test-cloud.ts'
import { idOf, TestCatalogue } from './test-catalogue.ts'

const folder = mkdtempSync(join(tmpdir(), 'catalogue-'))
const catalogue = new TestCatalogue(folder)
let cloud: TestCloud

beforeAll(async () => {
  cloud = await TestCloud.start({ catalogue: folder })
})
afterAll(async () => {
  await cloud.stop()
  rmSync(folder, { recursive: true })
})

/**
 * The default is worked out at each call, when `beforeAll` has set `cloud`; `connect({})` sends no
 * token at all.
 */
function connect(headers: HeadersInit = { authorization: `Bearer ${cloud.accessToken}` }) {
  const baseUrl = cloud.backend.addresses.LARKSPINDLE_GRPC_URL
  const rankings = createClient(RankingsService, createGrpcTransport({ baseUrl }))
  return { rankings, options: { headers } }
}

test('charts come from the folder as it is, and their pictures from an address of this start', async () => {
  const { rankings, options } = connect()
  expect((await rankings.listPublishedRankings({}, options)).charts).toEqual([])

  await catalogue.publish({ id: 'most-read' })
  const { charts } = await rankings.listPublishedRankings({}, options)
  expect(charts).toHaveLength(1)
  // The nine commas lead to index 9, which is book 10. Its number divides by ten, so the test
  // catalogue gives it no cover.
  const [first, , , , , , , , , tenth] = charts[0]!.snapshot!.batch!.entries
  expect(first).toMatchObject({ title: 'Book 1', cover: { coverRevision: 1n, width: 120 } })
  expect(tenth!.cover).toBeUndefined()
  const { bookCovers } = await rankings.getBookCovers(
    { bookIds: [idOf('book', 1), idOf('book', 10)] },
    options,
  )
  expect(bookCovers.map(({ cover }) => cover?.thumbnailUrl)).toEqual([first!.cover!.thumbnailUrl, undefined])

  const picture = await fetch(first!.cover!.thumbnailUrl)
  expect(picture.headers.get('content-type')).toBe('image/jpeg')
  // Every JPEG begins with these two bytes.
  expect([...new Uint8Array(await picture.arrayBuffer())].slice(0, 2)).toEqual([0xff, 0xd8])
  // The first name is well formed but has no file. The second points to a chart that does exist by
  // now, so its 404 shows that the pattern for names holds.
  for (const name of ['none.jpg', '..%2Fcharts%2Fmost-read.json'])
    expect((await fetch(new URL(name, first!.cover!.thumbnailUrl))).status).toBe(404)
})

test('a snapshot is gone once its chart has a newer one', async () => {
  const { rankings, options } = connect()
  const asked = { chartId: 'most-read', snapshotId: idOf('snapshot', 1) }
  expect((await rankings.getPublishedRanking(asked, options)).chart?.chart?.id).toBe('most-read')
  // Writes to the same `most-read.json`, so snapshot 1 is no longer in any file.
  await catalogue.publish({ id: 'most-read', snapshot: 2 })
  await expect(rankings.getPublishedRanking(asked, options)).rejects.toMatchObject({ code: Code.NotFound })
})

test('a chart that is half written keeps no other away', async () => {
  const { rankings, options } = connect()
  await catalogue.publish({ id: 'most-read' })
  // `half.json` sorts before `most-read.json`, so the broken file is read first and the whole one
  // must still follow.
  const half = join(folder, 'charts', 'half.json')
  writeFileSync(half, '{"chart": {"id": "ha')
  const { charts } = await rankings.listPublishedRankings({}, options)
  expect(charts.map(({ chart }) => chart?.id)).toEqual(['most-read'])
  rmSync(half)
})

test('nobody who is signed out sees what is published', async () => {
  const { rankings, options } = connect({})
  // The ids needn't exist, since the caller is checked before anything is looked up.
  const book = { bookId: idOf('book', 1), pairId: idOf('book', 2) }
  for (const asked of [
    rankings.listPublishedRankings({}, options),
    rankings.getPublishedRanking({}, options),
    rankings.listOfficialBooks({}, options),
    rankings.getPublishedOfficialPair(book, options),
    rankings.getBookCovers({}, options),
  ])
    await expect(asked).rejects.toMatchObject({ code: Code.Unauthenticated })
})
