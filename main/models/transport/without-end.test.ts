import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline, Readable } from 'node:stream'
import { afterEach, expect, test } from 'vitest'
import { createEmptyAccountDatabase } from '../../runtime/index.ts'
import { DEFAULT_STREAM_ADMISSION } from '../limits.ts'
import { sealKeysWith } from '../providers/keys.ts'
import {
  createModelProvider,
  getModelProviderCredential,
  requireUsableCredential,
} from '../providers/repository.ts'
import { streamNovelText } from '../stream/stream-text.ts'

sealKeysWith({ encrypt: (text) => Buffer.from(text), decrypt: (bytes) => Buffer.from(bytes).toString() })

let server: Server
afterEach(() => {
  server.closeAllConnections()
  server.close()
})

/** As good as without an end: 24 MB that say nothing. */
function* endless(beginning: string, filling: string) {
  yield beginning
  const more = Buffer.alloc(2 ** 16, filling)
  for (let piece = 0; piece < 384; piece++) yield more
}

test.each([
  ['a refusal', 500, 'application/json', '{"error":"', 'x'],
  ['a web page', 200, 'text/html', '<html>', 'x'],
  ['a line of an answer', 200, 'text/event-stream', 'data: {"id":"', 'x'],
  ['an answer of blanks and comments', 200, 'text/event-stream', '', ': \n\n'],
])('%s without an end is not heard out', async (_what, status, type, beginning, filling) => {
  const isHeardOut = new Promise<boolean>((resolve) => {
    server = createServer((_request, response) => {
      response.writeHead(status, { 'content-type': type })
      pipeline(Readable.from(endless(beginning, filling)), response, (error) => resolve(!error))
    })
  })
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const db = createEmptyAccountDatabase()
  const { id } = createModelProvider(db, {
    name: 'Mine',
    type: 'custom',
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    apiKey: 'any',
    defaultModel: 'm',
  })
  const answer = streamNovelText({
    credential: requireUsableCredential(getModelProviderCredential(db, { providerId: id, modelId: 'm' })),
    messages: [{ role: 'user', content: 'Hi' }],
    streamAdmission: { ...DEFAULT_STREAM_ADMISSION, maxResponseBytes: 1000 },
    isRepeatedByCaller: true,
  })
  await expect(answer).rejects.toThrow()
  expect(await isHeardOut).toBe(false)
})
