/*
 * Tests cloud sync from outside, through gRPC clients that talk to a running backend. Each test
 * starts a cloud of its own and stops it afterwards. The helpers fill in what a request needs,
 * above all the current fence, which they ask for anew before they push or pull; a test about an
 * outdated fence keeps an earlier one and sends that. Rows are checked by the outcome of each
 * operation and by what a later pull returns, the texts of chapters by their cursors and by what
 * is read back.
 */
import { createHash } from 'node:crypto'
import type { MessageInitShape } from '@bufbuild/protobuf'
import { Code, ConnectError, createClient, type Transport } from '@connectrpc/connect'
import { createGrpcTransport } from '@connectrpc/connect-node'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import {
  type MetadataOperation,
  MetadataOperationOutcome as Outcome,
  MetadataFenceViolationSchema,
  MetadataService,
  type PushMetadataOperationsRequestSchema,
  SyncFenceViolationSchema,
  SyncService,
} from '../../proto/index.ts'
import { TestCloud } from '../test-cloud.ts'

let cloud: TestCloud
let transport: Transport
let headers: Record<string, string>
beforeEach(async () => {
  cloud = await TestCloud.start()
  transport = createGrpcTransport({ baseUrl: cloud.backend.addresses.LARKSPINDLE_SYNC_GRPC_URL })
  headers = { authorization: `Bearer ${cloud.accessToken}` }
})
afterEach(() => cloud.stop())

/**
 * Functions, because transport is only set in beforeEach: a client made while the module loads
 * would get undefined.
 */
const rows = () => createClient(MetadataService, transport)
const texts = () => createClient(SyncService, transport)

/**
 * The answer calls these fields current…, the requests don't, so they are renamed here and can be
 * spread into a request as they are.
 */
async function fence() {
  const answer = await rows().inspectMetadataReplica({}, { headers })
  return {
    datasetIncarnation: answer.currentDatasetIncarnation,
    syncGeneration: answer.currentSyncGeneration,
    gcEpoch: answer.currentGcEpoch,
  }
}

type Operation = MessageInitShape<typeof PushMetadataOperationsRequestSchema>['operations']
type Row = Partial<Pick<MetadataOperation, 'localId' | 'entityType' | 'deleted' | 'restore' | 'payload'>> & {
  version: number
  /** What the row says; its hash is the same. */
  text?: string
  /**
   * Left out, nothing is compared. A 0 does compare, since only undefined turns compareVersion
   * off.
   */
  expected?: number
}

/**
 * rest may replace the type, the id and the payload, but not what follows it. { version: 3,
 * expected: 1 } becomes version 3n of the project 'tides' with compareVersion true and
 * expectedVersion 1n. A deleted row goes out with an empty hash, whatever its text.
 */
const operationOf = ({ version, text = '', expected, ...rest }: Row) => ({
  entityType: 'projects',
  localId: 'tides',
  payload: JSON.stringify({ title: text }),
  ...rest,
  contentHash: rest.deleted ? '' : text,
  version: BigInt(version),
  compareVersion: expected !== undefined,
  expectedVersion: BigInt(expected ?? 0),
})

async function push(...given: Row[]): Promise<string[]> {
  const operations: Operation = given.map(operationOf)
  const { receipts } = await rows().pushMetadataOperations({ operations, ...(await fence()) }, { headers })
  // The enum also maps numbers back to names, so a failed test shows 'CONFLICT' and not a number.
  return receipts.map(({ outcome }) => Outcome[outcome])
}

async function pullRows(afterCursor = '', limit = 10) {
  return rows().pullMetadataChanges({ afterCursor, limit, ...(await fence()) }, { headers })
}

/**
 * Turns the call around: a refusal becomes the value, and success becomes undefined, so that a
 * call which wrongly goes through fails the check of its code.
 */
const refusalOf = (call: Promise<unknown>) =>
  call.then(
    () => undefined,
    (error: unknown) => ConnectError.from(error),
  )

describe('a row', () => {
  // Each line has the row held first, the one sent after it, and the outcome of the second.
  // Sending the same version and text again is accepted even though 1 was expected and 2 is held,
  // so a repeat does no harm. Version 3 over an expected 1 is stale, although it is newer than the
  // 2 that is held. Over a deletion, a higher version is not enough without restore.
  test.each<[string, Row, Row, string]>([
    ['newer', { version: 1 }, { version: 2 }, 'ACCEPTED'],
    ['older', { version: 2 }, { version: 1 }, 'SKIPPED_STALE'],
    ['the same again', { version: 2, text: 'a' }, { version: 2, text: 'a', expected: 1 }, 'ACCEPTED'],
    ['as old, with other words', { version: 2, text: 'a' }, { version: 2, text: 'b' }, 'CONFLICT'],
    ['newer, over one never seen', { version: 2 }, { version: 3, expected: 1 }, 'SKIPPED_STALE'],
    ['newer, over the expected one', { version: 2 }, { version: 3, expected: 2 }, 'ACCEPTED'],
    ['newer than its deletion', { version: 2, deleted: true }, { version: 3 }, 'SKIPPED_TOMBSTONE'],
    ['out of the bin', { version: 2, deleted: true }, { version: 3, restore: true }, 'ACCEPTED'],
    ['deleted as early as written', { version: 2 }, { version: 2, deleted: true }, 'CONFLICT'],
  ])('that is %s', async (_, held, sent, outcome) => {
    // The held row has to be taken first, or the second push would meet an empty cloud.
    expect(await push(held)).toEqual(['ACCEPTED'])
    expect(await push(sent)).toEqual([outcome])
    const [stored] = (await pullRows()).entities
    const isTaken = outcome === 'ACCEPTED'
    // Whatever was not accepted must leave the held row in place: after version 1 is sent over
    // version 2, 2 is still there.
    expect(Number(stored!.version)).toBe(isTaken ? sent.version : held.version)
  })

  test('waits for what it belongs to, unless it is deleted', async () => {
    const chapter = {
      entityType: 'chapters',
      localId: 'one',
      version: 1,
      payload: '{"project_id":"tides"}',
    }
    // The project 'tides' isn't there yet, so the living chapter is put off. A deletion needs no
    // parent, and one deferred row doesn't stop the next.
    expect(await push(chapter, { ...chapter, localId: 'gone', deleted: true })).toEqual([
      'DEFERRED_PARENT',
      'ACCEPTED',
    ])
    // The project comes before its chapter in the same push, and that is early enough. The last
    // payload isn't JSON; only its own row is rejected.
    expect(await push({ version: 1 }, chapter, { version: 1, localId: 'x', payload: 'nothing' })).toEqual([
      'ACCEPTED',
      'ACCEPTED',
      'REJECTED',
    ])
  })
})

test('the cloud holds nothing of an author until something is sent', async () => {
  const usedBytes = async () => (await rows().getResourceUsage({}, { headers })).storageUsedBytes
  // Copies.storedBytes leaves the database files out while they hold neither rows nor updates, so
  // having a database doesn't count as use.
  expect(await usedBytes()).toBe(0n)
  await push({ version: 1 })
  expect(await usedBytes()).toBeGreaterThan(0n)
})

test('the feed has the newest of each row, in the order in which they came, page by page', async () => {
  await push({ version: 1, localId: 'a' }, { version: 1, localId: 'b' }, { version: 1, localId: 'c' })
  await push({ version: 2, localId: 'a' })
  const first = await pullRows('', 2)
  const rest = await pullRows(first.serverCursor, 2)
  const told = [...first.entities, ...rest.entities].map(({ localId, version }) => `${localId}${version}`)
  // The second version of a moves it behind b and c, and its first is not told again. With two to
  // a page, b1 and c1 come first, and the cursor of that page leads on to a2.
  expect(told).toEqual(['b1', 'c1', 'a2'])
  expect([first.hasMore, rest.hasMore]).toEqual([true, false])
})

describe('the text of a chapter', () => {
  // The key is the text unless another is given, so pushing the same text twice repeats the same
  // update.
  const update = async (text: string, key = text) => ({
    localChapterId: 'one',
    deviceId: 'desk',
    clientUpdateId: key,
    update: Buffer.from(text),
    ...(await fence()),
  })
  const push = async (text: string, key?: string) =>
    (await texts().pushChapterYjsUpdate(await update(text, key), { headers })).serverCursor

  async function pushSnapshot(text: string, baseCursor: string) {
    const { update: data, ...sent } = await update(text)
    const sha256 = createHash('sha256').update(data).digest('hex')
    const header = { ...sent, baseCursor: BigInt(baseCursor), totalSize: BigInt(data.length), sha256 }
    async function* parts() {
      yield { payload: { case: 'header' as const, value: header } }
      // One byte for each message: 'ab' goes out as the header and two chunks, so the cloud has to
      // put the pieces together before size and hash can match.
      for (const byte of data)
        yield { payload: { case: 'chunk' as const, value: { data: Buffer.from([byte]) } } }
    }
    return (await texts().pushCompactedSnapshot(parts(), { headers })).serverCursor
  }

  async function read(afterCursor = '') {
    const request = { localChapterId: 'one', afterCursor, limit: 100, ...(await fence()) }
    const { updates } = await texts().pullChapterYjsUpdates(request, { headers })
    return updates.map(({ update: bytes }) => Buffer.from(bytes).toString())
  }

  test('takes an update once, however often it is sent', async () => {
    const cursor = await push('a')
    await push('b')
    expect(await push('a')).toBe(cursor)
    expect(await read()).toEqual(['a', 'b'])
    // A key stands for one content: used again with other words, it is refused and not taken for a
    // repeat.
    expect((await refusalOf(push('other words', 'a')))?.code).toBe(Code.AlreadyExists)
  })

  test('begins with a snapshot in the place of what it holds, and whoever knows that hears nothing', async () => {
    await push('a')
    const base = await push('b')
    const last = await push('c')
    expect(await pushSnapshot('ab', base)).toBe(base)
    // The snapshot stands at the cursor of 'b'. A reader from the start gets it and then 'c', one
    // who has read as far as 'b' gets only 'c', and one who has read everything gets nothing.
    expect([await read(), await read(base), await read(last)]).toEqual([['ab', 'c'], ['c'], []])
    // Cursors start at FIRST_CURSOR, which is 9, so this base is the place of 'a', which the
    // snapshot has already replaced.
    expect((await refusalOf(pushSnapshot('abc', '9')))?.code).toBe(Code.OutOfRange)
    // A base of 0 covers no update, so this one replaces nothing and is added at the end.
    await pushSnapshot('from elsewhere', '0')
    expect(await read()).toEqual(['ab', 'c', 'from elsewhere'])
  })
})

test('whoever goes by an earlier dataset is refused, and told which one there is', async () => {
  await push({ version: 1 })
  const earlier = await fence()
  cloud.backend.cloud.beginDataset(cloud.userId)
  const current = await fence()
  expect(current.datasetIncarnation).not.toBe(earlier.datasetIncarnation)
  expect((await pullRows()).entities).toEqual([])
  // These requests hold nothing but the earlier fence. Each service reports the violation with a
  // schema of its own, hence the pairs.
  const refusals = [
    [rows().pullMetadataChanges(earlier, { headers }), MetadataFenceViolationSchema],
    [texts().pullChapterYjsUpdates(earlier, { headers }), SyncFenceViolationSchema],
  ] as const
  for (const [call, schema] of refusals) {
    const refusal = await refusalOf(call)
    expect(refusal?.code).toBe(Code.FailedPrecondition)
    // The refusal carries the current incarnation, so whoever gets it learns which dataset to
    // begin again with.
    expect(
      refusal?.findDetails<typeof MetadataFenceViolationSchema | typeof SyncFenceViolationSchema>(schema),
    ).toEqual([expect.objectContaining({ currentDatasetIncarnation: current.datasetIncarnation })])
  }
})

test('a cloud that has gone back to an earlier state lets everybody begin again', async () => {
  await push({ version: 1 })
  const { syncGeneration } = await fence()
  // After a single row the cloud is nowhere near cursor 1000. Whoever names it has read a state
  // that the cloud no longer has, and the refused pull itself raises the generation by one.
  expect((await refusalOf(pullRows('1000')))?.code).toBe(Code.FailedPrecondition)
  expect((await fence()).syncGeneration).toBe(syncGeneration + 1n)
})
