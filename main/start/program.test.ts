/*
 * Drives a whole main process through signing in, writing, deleting and quitting, against a local
 * test backend and a host that lives in memory. `beforeAll` starts both, and a timer then answers
 * for the pages what the main process pushes to them. The tests share the host, the account, the
 * windows in `pages` and the mocked `exit`, so each begins where the one before it ended and they
 * depend on running in the order written.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Backend, startBackend } from '../../backend/server.ts'
import { signInInBrowser } from '../../backend/test-browser.ts'
import { createMemoryHost, type MemoryWindow } from '../../desktop/index.ts'
import {
  configureDataProfile,
  localDataPaths,
  QUIT_IDLE_CHECK_MS,
  SETTING_KEYS,
  writeSetting,
} from '../runtime/index.ts'
import { getAuthoritativeUsage, openAccountServices } from '../shell/index.ts'
import { MainProcess } from './bootstrap.ts'

// One process serves one program, so these tests are one author's day, in order.
const folder = mkdtempSync(join(tmpdir(), 'program-'))
const host = createMemoryHost()
/**
 * Given to the main process in place of a real exit, so the test run lives on and the last tests
 * can read from its calls whether the program would have ended.
 */
const exit = vi.fn()
let backend: Backend
let main: MainProcess

/** Plays the page of a window: it says that it is there, saves when it is asked to, and asks for what a test wants. */
class PageInWindow {
  readonly window: MemoryWindow
  canSave = true
  #generation = 0
  /**
   * How many entries of `window.pushes` have been taken up; the next round starts at this index.
   */
  #answered = 0

  constructor(window: MemoryWindow) {
    this.window = window
  }

  /**
   * Must come before `ask`, and again after each reload: the reply carries the generation that
   * later requests are stamped with. Answering starts over at the first push.
   */
  async enter(): Promise<string | null> {
    const ready = (await this.window.request('authAccountRendererReady', { accountGeneration: -1 })) as {
      userId: string | null
      generation: number
    }
    this.#generation = ready.generation
    this.#answered = 0
    return ready.userId
  }

  ask<Answer>(channel: string, input?: unknown): Promise<Answer> {
    return this.window.request(channel, { accountGeneration: this.#generation }, input) as Promise<Answer>
  }

  /** Answers what the main process has asked since the last time. */
  async answerPushes(): Promise<void> {
    // Read once for the whole round, so a test that changes `canSave` while an answer is under way
    // affects the next round.
    const saved = this.canSave
    for (const { channel, payload } of this.window.pushes.slice(this.#answered)) {
      // Counted before the wait below, so a round that the timer starts in the meantime does not
      // take up this same push again.
      this.#answered += 1
      const { requestId, phase } = payload as { requestId: string; phase?: string }
      // A page that cannot save stays silent here, whereas to `prepare` below it answers with
      // `saved: false`. Other pushes, such as the phase `resume`, get no answer.
      if (channel === 'authAccountChanging' && saved)
        await this.ask('authAccountEditorsSaved', { requestId, saved })
      if (phase === 'prepare') await this.ask('updateEditorsReady', { requestId, saved })
    }
  }
}

let pages: PageInWindow[] = []
let playing: NodeJS.Timeout

async function openWindow(): Promise<PageInWindow> {
  const { host: window } = await main.application.openWindow()
  const page = new PageInWindow(window as MemoryWindow)
  await page.enter()
  // Added after `enter`, so the timer does not answer for a page that has no generation yet.
  pages.push(page)
  return page
}

/** Goes through the browser as `name`; resolves when every window has been loaded for that author. */
async function signIn(name: string): Promise<string> {
  // Both counts are taken before the login starts, so that an old reload or an address opened
  // earlier is not mistaken for the new one.
  const reloads = pages.map(({ window }) => window.reloads)
  const opened = host.openedOutside.length
  // Not awaited yet: the login can finish only after the browser's link has been handed back
  // below.
  const session = pages[0]!.ask('authStartGoogleLogin')
  const address = await vi.waitUntil(() => host.openedOutside[opened], { interval: 5, timeout: 60_000 })
  account.browser.handleDeepLink(await signInInBrowser(address, name))
  await session
  return reloaded(reloads)
}

async function reloaded(before: number[]): Promise<string> {
  // Compares by position, so `pages` must hold the same windows in the same order as when `before`
  // was taken.
  await vi.waitUntil(() => pages.every(({ window }, index) => window.reloads > before[index]!), {
    timeout: 60_000,
  })
  // A reload ends the old generation, so every page enters again, and all of them must name the
  // same user.
  const owners = await Promise.all(pages.map((page) => page.enter()))
  expect(new Set(owners).size).toBe(1)
  return owners[0] ?? 'nobody'
}

let account: ReturnType<typeof openAccountServices>
beforeAll(async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  backend = await startBackend({ folder: join(folder, 'backend') })
  // The profile has to be set before `localDataPaths` is asked for the account file just below.
  configureDataProfile(false, join(folder, 'profile'))
  account = openAccountServices({
    host,
    authFilePath: localDataPaths().authFilePath,
    isPackaged: false,
    environment: backend.addresses,
  })
  main = new MainProcess({ host, account, pageOrigin: 'https://memory.invalid', exit })
  // Left running on purpose: the first page has to enter while the start is still under way, and
  // the start is awaited after that.
  const started = main.start()
  // The first page is there before the account is, and asks at once.
  await new Promise((resolve) => setImmediate(resolve))
  pages = [new PageInWindow(host.windows[0]!)]
  await pages[0]!.enter()
  await started
  // Failures are dropped, since an answer may cross with a change of account and be refused as
  // expired.
  playing = setInterval(() => void Promise.all(pages.map((page) => page.answerPushes())).catch(() => {}), 5)
})
afterAll(async () => {
  // The timer stops first, so no page asks anything while the backend closes and the folder goes.
  clearInterval(playing)
  await backend.close()
  rmSync(folder, { recursive: true, force: true })
})

test('with two windows open an author signs in and out, and each author finds their own novels', async () => {
  await openWindow()
  const lin = await signIn('lin')
  await pages[0]!.ask('projectCreate', { title: '夜航船', language: 'zh-CN' })
  expect(await pages[1]!.ask('projectList')).toMatchObject([{ title: '夜航船' }])

  expect(await pages[0]!.ask('accountGetSummary')).toEqual(getAuthoritativeUsage())

  // Signing out in the second window must reload both, and with nobody signed in there is neither
  // usage nor a list of novels.
  const before = pages.map(({ window }) => window.reloads)
  await pages[1]!.ask('authLogOut')
  expect(await reloaded(before)).toBe('nobody')
  expect(getAuthoritativeUsage()).toBeUndefined()
  expect(await pages[0]!.ask('projectList')).toEqual([])

  expect(await signIn('mei')).not.toBe(lin)
  expect(await pages[0]!.ask('projectList')).toEqual([])
  await signIn('lin').catch(() => {})
})

test('a request of the last account finds itself expired', async () => {
  const { window } = pages[0]!
  // Goes past `ask`, which would stamp the current generation; 0 is older than the one the page
  // has now.
  await expect(window.request('projectList', { accountGeneration: 0 })).rejects.toThrow(
    'ACCOUNT_CONTEXT_EXPIRED',
  )
})

test('a window whose text cannot be saved stays open when its author says so', async () => {
  const page = await openWindow()
  page.canSave = false
  // The index of the button pressed: 0 keeps the window open, 1 further down closes it without the
  // text being saved.
  host.author.messageBox = () => 0
  expect(await page.window.closeByAuthor()).toBe(false)
  expect(host.messages.at(-1)?.title).toBe('Some text is not saved yet')
  // The page was told to prepare for closing, so it must also hear that it may go on.
  expect(page.window.pushes.at(-1)).toMatchObject({ payload: { phase: 'resume' } })
  host.author.messageBox = () => 1
  expect(await page.window.closeByAuthor()).toBe(true)
  // The closed window was the last one added. Left in the list, it would make `reloaded` wait for
  // a reload that never comes.
  pages.pop()
})

test('what was deleted while the clock stood in 2002 is in the trash as soon as the clock is right', async () => {
  const [page] = pages
  const { id: projectId } = await page!.ask<{ id: string }>('projectCreate', { title: 'Tides' })
  const { id } = await page!.ask<{ id: string }>('chapterCreate', { projectId })
  const at = Date.UTC(2002, 0, 1)
  await main
    .requireLocalDatabase()
    .writeTransaction((db) => writeSetting(db, SETTING_KEYS.lastLookAtTrash, { at, isSure: false }))
  // Replaces `Date.now` alone; timers keep running, so the pages still answer while the deletion
  // is stamped with 2002.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(at)
  await page!.ask('chapterDelete', { id })
  clock.mockRestore()
  host.sleep()
  await vi.waitFor(async () => expect(await page!.ask('chapterRecoveryList', {})).toHaveLength(1))
})

/** As the assistant would leave it: at work, in a session of its own. */
function plantRun(status: string): Promise<unknown> {
  return main.requireLocalDatabase().enqueueWrite((db) => {
    // The columns come from the live schema, so a new required column does not break the planting.
    const columns = db.pragma('table_info(ai_assistant_runs)') as {
      name: string
      type: string
      notnull: number
      dflt_value: unknown
    }[]
    // `id` is named apart because SQLite can report a primary key as nullable. Planting again
    // yields the same `id`, so REPLACE turns the running row into the completed one.
    const needed = columns.filter(
      ({ name, notnull, dflt_value }) => name === 'id' || (notnull && dflt_value === null),
    )
    const values = needed.map(({ name, type }) =>
      name === 'status' ? status : type === 'INTEGER' ? 1 : 'planted',
    )
    const names = needed.map(({ name }) => name).join()
    db.pragma('foreign_keys = OFF')
    db.prepare(
      `INSERT OR REPLACE INTO ai_assistant_runs (${names}) VALUES (${needed.map(() => '?').join()})`,
    ).run(values)
    db.pragma('foreign_keys = ON')
  })
}

test('who signs in as somebody else no longer waits for the assistant to quit', async () => {
  await plantRun('running')
  // Button 1 is "Wait for Agent", as the next test shows. The pause below outlasts one idle check,
  // which would have called `exit` had the wait survived the change of account.
  host.author.messageBox = () => 1
  await main.application.quit()
  await signIn('mei')
  await new Promise((resolve) => setTimeout(resolve, QUIT_IDLE_CHECK_MS + 100))
  expect(exit).not.toHaveBeenCalled()
})

test('while the assistant works, quitting asks: cancel goes on, wait quits when the run has ended', async () => {
  await plantRun('running')
  host.author.messageBox = () => 2
  await main.application.quit()
  expect(host.messages.at(-1)).toMatchObject({ buttons: ['Quit anyway', 'Wait for Agent', 'Cancel'] })
  // After Cancel nothing has ended: no call of `exit`, and both windows are still there.
  expect([exit.mock.calls.length, host.windows.length]).toEqual([0, 2])

  host.author.messageBox = () => 1
  await main.application.quit()
  // While the program waits to quit, its window refuses to close.
  expect(await pages[0]!.window.closeByAuthor()).toBe(false)
  expect(exit).not.toHaveBeenCalled()
  await plantRun('completed')
  await vi.waitUntil(() => exit.mock.calls.length > 0, { timeout: 60_000 })
  expect(exit).toHaveBeenCalledWith(0)
  expect(() => main.requireLocalDatabase()).toThrow('Local data storage is not initialized.')
})
