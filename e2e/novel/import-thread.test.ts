/*
 * Runs the built import worker as a real thread and checks its handshake: after its first message
 * it leaves the chapters table empty until it is told to write, and then reports the stored novel.
 */
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { expect, test } from 'vitest'
import { NovelOnDisk } from '../../main/novel/documents/novel-on-disk.ts'
import type { ImportJob } from '../../main/novel/import/import-worker.ts'

test('a thread writes the novel only when it is its turn', async () => {
  const novel = new NovelOnDisk()
  const workerData: ImportJob = {
    mode: 'commit',
    source: { format: 'txt', text: 'Rain.' },
    language: 'en-US',
    title: 'Storm',
    databasePath: novel.databasePath,
  }
  const count = () => novel.sql('SELECT count(*) FROM chapters')
  const thread = new Worker(join(import.meta.dirname, '../../dist/main/import-worker.js'), { workerData })
  await once(thread, 'message')
  // A count taken right after the message could miss a thread that writes without waiting; the
  // pause gives it time.
  await pause(300)
  expect(count()).toBe(0)
  thread.postMessage('write')
  expect(await once(thread, 'message')).toMatchObject([{ ok: true, novel: { chapterCount: 1 } }])
  expect(count()).toBe(1)
  await thread.terminate()
  novel.remove()
})
