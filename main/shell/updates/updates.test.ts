import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PublishedRelease, Updater } from '../../../desktop/index.ts'
import type { UpdateState } from '../../../shared/updates/index.ts'
import { createEmptyAccountDatabase, type RuntimeLifecycle } from '../../runtime/index.ts'
import { listBlockingWork } from './blocking-work.ts'
import { UpdateController } from './controller.ts'
import { UpdateInstaller } from './installer.ts'

const release = (version: string): PublishedRelease => ({
  version,
  releaseName: null,
  releaseDate: null,
  releaseNotes: null,
  file: { url: 'a', sha512: '', size: 1 },
})

let latest: PublishedRelease | undefined
const updater = {
  check: vi.fn(async () => latest),
  download: vi.fn<Updater['download']>(async () => {}),
  restore: async () => undefined,
  install: async () => {},
}
const notify = vi.fn(async () => {})
let controller: UpdateController
let seen: UpdateState['status'][]

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  latest = release('1.5.0')
  seen = []
  const broadcast = ({ status }: UpdateState) => {
    if (seen.at(-1) !== status) seen.push(status)
  }
  controller = new UpdateController({ updater, currentVersion: '1.4.2', broadcast, notify })
})
afterEach(() => {
  controller.stopChecks()
  vi.useRealTimers()
})

test('switched on, updates are looked for at once and every few hours, fetched and told of', async () => {
  latest = undefined
  controller.setAutomatic(true)
  await vi.advanceTimersByTimeAsync(1)
  expect(controller.state.status).toBe('not-available')
  latest = release('1.5.0')
  await vi.advanceTimersByTimeAsync(6 * 60 * 60_000)
  expect(seen).toEqual(['checking', 'not-available', 'checking', 'available', 'downloading', 'downloaded'])
  expect(notify).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ version: '1.5.0' }))
  await controller.check()
  expect(updater.check).toHaveBeenCalledTimes(2)
})

test('a version that its author does not want is neither fetched nor told of, but the next one is', async () => {
  controller.setSkipped('1.5.0')
  controller.setAutomatic(true)
  await vi.advanceTimersByTimeAsync(1)
  expect(controller.state).toMatchObject({ status: 'available', skipped: true })
  latest = release('1.6.0')
  await controller.check()
  expect(controller.state).toMatchObject({ status: 'downloaded', skipped: false })
  expect(updater.download).toHaveBeenCalledOnce()
  expect(notify).toHaveBeenCalledOnce()
})

test('a version that was fetched for somebody else does not hide the next one from who skipped it', async () => {
  await controller.check()
  await controller.download()
  controller.setSkipped('1.5.0')
  latest = release('1.6.0')
  expect(await controller.check()).toMatchObject({ status: 'available', info: { version: '1.6.0' } })
  expect(await controller.download()).toMatchObject({ status: 'downloaded', skipped: false })
})

test('a download that breaks off can be tried again', async () => {
  await controller.check()
  updater.download.mockRejectedValueOnce(new Error('offline'))
  expect(await controller.download()).toMatchObject({
    status: 'error',
    error: 'UPDATE_FAILED',
    info: { version: '1.5.0' },
  })
  expect(await controller.download()).toMatchObject({ status: 'downloaded', error: null })
})

test('an install that is refused leaves everything as it was; one that fails later starts the program anew', async () => {
  const happened: string[] = []
  const release = () => void happened.push('released')
  let verdict: ReturnType<RuntimeLifecycle['admitTerminalAction']> = {
    status: 'refused_active_work',
    activeKinds: ['assistant_run'],
  }
  let canSave = false
  let startInstaller = async () => {}
  const installer = new UpdateInstaller({
    isDownloaded: () => true,
    lifecycle: () => ({
      admitTerminalAction: () => verdict,
      prepareForExit: async () => {
        happened.push('stopped')
        return { status: 'closed' }
      },
    }),
    blockingWork: () => [],
    freeze: async () => canSave,
    startInstaller: () => startInstaller(),
    end: async () => void happened.push('ended'),
    announceFailure: async (failure) => void happened.push(failure),
    startAnew: async () => void happened.push('started anew'),
  })
  expect(await installer.install('w')).toMatchObject({ status: 'blocked', activeKinds: ['assistant_run'] })
  verdict = { status: 'admitted', admission: { hold: { release }, hadActiveWork: false } }
  expect(await installer.install('w')).toEqual({ status: 'failed', code: 'SAVE_FAILED' })
  expect(happened.splice(0)).toEqual(['released'])

  canSave = true
  const [one, other] = await Promise.all([installer.install('w'), installer.install('v')])
  expect([one, other]).toEqual([{ status: 'installing' }, { status: 'installing' }])
  expect(happened.splice(0)).toEqual(['stopped', 'ended'])

  vi.spyOn(console, 'error').mockImplementation(() => {})
  startInstaller = () => Promise.reject(new Error('no such file'))
  expect(await installer.install('w')).toEqual({ status: 'failed', code: 'INSTALL_FAILED' })
  expect(happened).toEqual(['stopped', 'INSTALL_FAILED', 'started anew'])
})

test('a helper at work is found in the conversation that has sent it out, and each conversation once', () => {
  const connection = createEmptyAccountDatabase()
  const add = (id: string, status: string, parent: string | null = null) => {
    connection
      .prepare(
        `INSERT INTO ai_assistant_sessions (id, scope_type, title, created_at, updated_at, parent_session_id)
         VALUES (?, 'global', '', 0, 0, ?)`,
      )
      .run(id, parent)
    connection
      .prepare(
        `INSERT INTO ai_assistant_runs (id, session_id, turn_sequence, status, provider_id, model_id, started_at, updated_at)
         VALUES (@id, @id, 1, @status, 'p', 'm', (SELECT count(*) FROM ai_assistant_runs), 0)`,
      )
      .run({ id, status })
  }
  add('answered', 'completed')
  add('first helper', 'running', 'answered')
  add('second helper', 'running', 'answered')
  add('asking', 'waiting_user')
  add('its helper', 'running', 'asking')
  add('done', 'completed')
  add('done helper', 'completed', 'done')
  expect(listBlockingWork(connection)).toMatchObject([
    { kind: 'session', sessionId: 'answered' },
    { kind: 'session', sessionId: 'asking' },
  ])
})
