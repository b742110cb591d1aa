import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { createInterface } from 'node:readline'
import { type Browser, chromium, type Page } from 'playwright-core'
import { signInInBrowser } from '../backend/test-browser.ts'
import type { QuillVaneApi } from '../bridge/api.ts'
import { compile } from '../scripts/compile.mjs'
import { startLocalBackend } from '../scripts/local-backend.mjs'

const root = join(import.meta.dirname, '..')
const START = ['--headless', '--devtools-port=0']

/** A computer for the program to run on: a profile, a local backend's accounts, and a system browser that only notes where it was sent. */
export class Computer {
  readonly folder = mkdtempSync(join(tmpdir(), 'larkspindle-'))
  readonly #opened = join(this.folder, 'opened')
  readonly #programs: ChildProcess[] = []
  readonly #startedAnew: Program[] = []
  #backend: Awaited<ReturnType<typeof startLocalBackend>> | undefined

  /** With `isSignedIn`, lin has signed in on it: it is a copy of one that was prepared before all tests. */
  constructor({ isSignedIn = false } = {}) {
    const { PROGRAM_FAULT, SIGN_IN_FAULT, SIGNED_IN_COMPUTER = '' } = process.env
    if (PROGRAM_FAULT) throw new Error(`The program does not start. ${PROGRAM_FAULT}`)
    if (isSignedIn) {
      if (SIGN_IN_FAULT) throw new Error(`Nobody is signed in. ${SIGN_IN_FAULT}`)
      const filter = (path: string) => !path.endsWith('.sock')
      cpSync(SIGNED_IN_COMPUTER, this.folder, { recursive: true, filter })
    }
    const bin = join(this.folder, 'bin')
    mkdirSync(bin, { recursive: true })
    writeFileSync(join(bin, 'xdg-open'), `#!/bin/sh\nprintf '%s\\n' "$1" >> '${this.#opened}'\n`)
    chmodSync(join(bin, 'xdg-open'), 0o755)
  }

  get dataFolder(): string {
    return join(this.folder, 'profile')
  }

  /** The database of the only author who has signed in. */
  get databasePath(): string {
    const accounts = join(this.dataFolder, 'data', 'accounts')
    const [account = ''] = readdirSync(accounts).filter((name) => name !== 'signed-out')
    return join(accounts, account, 'app.sqlite')
  }

  /** Where the local backend keeps its accounts, whoever starts it. */
  get backendFolder(): string {
    return join(this.folder, 'home', 'share', 'lark-spindle-backend')
  }

  /** Where the program sent the system's browser last; undefined when it has not. */
  lastOpened(): string | undefined {
    if (!existsSync(this.#opened)) return undefined
    return readFileSync(this.#opened, 'utf8').trim().split('\n').at(-1)
  }

  #spawn(args: readonly string[], env: Record<string, string>, script = 'scripts/start.mjs'): ChildProcess {
    const home = join(this.folder, 'home')
    const program = spawn(process.execPath, [script, `--data-dir=${this.dataFolder}`, ...args], {
      cwd: root,
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        ...process.env,
        PATH: [join(this.folder, 'bin'), process.env.PATH].join(delimiter),
        HOME: home,
        XDG_CONFIG_HOME: join(home, 'config'),
        XDG_DATA_HOME: join(home, 'share'),
        LANG: 'en_US.UTF-8',
        ...env,
      },
    })
    createInterface(program.stderr!).on('line', (line) => console.warn(line))
    this.#programs.push(program)
    return program
  }

  /** Starts the program as an author would, without a display, and waits until its first window has painted. */
  async start(env: Record<string, string> = {}): Promise<Program> {
    return this.#connect(this.#spawn(START, env))
  }

  /** Starts the program so that `Program.openWindow` works. */
  async startWithWindows(given: Record<string, string> = {}): Promise<Program> {
    const env = { ...process.env, ...given }
    this.#backend ??= await startLocalBackend({ folder: this.backendFolder, env })
    const script = await compile('e2e/several-windows.ts')
    return this.#connect(this.#spawn(START, { ...given, ...this.#backend.addresses }, script))
  }

  async #connect(child: ChildProcess): Promise<Program> {
    let mainPid = 0
    for await (const line of createInterface(child.stdout!)) {
      mainPid ||= Number(/close-guard-ready pid=(\d+)/.exec(line)?.[1] ?? 0)
      const address = /^devtools (\S+)$/.exec(line)?.[1]
      if (address) return new Program(this, child, mainPid, await connect(address))
    }
    throw new Error('The program ended before its window had painted')
  }

  /** The program that `program` has started in its place, once its first window has painted. */
  async startedAnew(program: Program): Promise<Program> {
    const next = await this.#connect(program.process)
    this.#startedAnew.push(next)
    return next
  }

  /** A later start: it hands its arguments over and ends. Answers its exit status. */
  async startAgain(...args: string[]): Promise<number | null> {
    const [status] = (await once(this.#spawn(['--headless', ...args], {}), 'exit')) as [number | null]
    return status
  }

  /** What `startAgain` does with a link, without the set-up and the local backend that `npm start` brings along. */
  async followLink(link: string): Promise<void> {
    await once(this.#spawn(['--headless', link], {}, 'dist/main/index.js'), 'exit')
  }

  async dispose(): Promise<void> {
    for (const program of this.#startedAnew) await program.quit()
    for (const program of this.#programs) {
      if (program.exitCode === null && program.signalCode === null) {
        program.kill('SIGTERM')
        await once(program, 'exit')
      }
    }
    await this.#backend?.stop()
    await this.#removeFolder()
  }

  /** Begins anew when a browser that is still ending writes into a folder while it is emptied. */
  async #removeFolder(): Promise<void> {
    for (let attempt = 1; ; attempt++) {
      try {
        return rmSync(this.folder, { recursive: true, force: true })
      } catch (error) {
        if (attempt === 50) throw error
        await new Promise((resolve) => setTimeout(resolve, 200))
      }
    }
  }
}

type Api = QuillVaneApi

function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** On the same machine, or the files that a test picks would have no paths. */
async function connect(address: string): Promise<Browser> {
  const browser = await chromium.connectOverCDP(address, { isLocal: true })
  // What is waited for is there in a moment, unless the machine has other things to do.
  for (const context of browser.contexts()) context.setDefaultTimeout(60_000)
  return browser
}

/** The running program, driven through the DevTools port that it opens for tests. */
export class Program {
  readonly #computer: Computer
  /** What `npm start` is; the main process is a child of it. */
  readonly process: ChildProcess
  readonly mainPid: number
  browser: Browser

  constructor(computer: Computer, process: ChildProcess, mainPid: number, browser: Browser) {
    this.#computer = computer
    this.process = process
    this.mainPid = mainPid
    this.browser = browser
  }

  get windows(): Page[] {
    return this.browser.contexts().flatMap((context) => context.pages())
  }

  get page(): Page {
    const [page] = this.windows
    if (!page) throw new Error('The program has no window')
    return page
  }

  /** Opens a further window and answers its page; only after `startWithWindows`. */
  async openWindow(): Promise<Page> {
    const before = this.windows
    process.kill(this.mainPid, 'SIGUSR2')
    for (;;) {
      await new Promise((resolve) => setTimeout(resolve, 50))
      const opened = this.windows.find((page) => !before.includes(page))
      // Until its page has asked for whom it is, it gets no answers.
      const isAnswered = 'window.quillVane?.listProjects().then(() => true)'
      if (opened && (await opened.evaluate(isAnswered).catch(() => false))) return opened
    }
  }

  /** Calls the page's API object; `use` runs in the page and sees nothing of the test but `argument`. */
  ask<Result, Argument = undefined>(
    use: (api: Api, argument: Argument) => Result | Promise<Result>,
    argument?: Argument,
  ): Promise<Result> {
    const expression = `(${String(use)})(window.quillVane, ${JSON.stringify(argument) ?? 'undefined'})`
    return this.page.evaluate(expression) as Promise<Result>
  }

  /** What nobody has saved yet and the main process has all the same: it outlives whatever is killed. */
  unsavedTexts = () => this.ask(async (api) => JSON.stringify(await api.listUnsavedTexts()))

  /** Signs in as `name` through the system's browser, making the account when there is none. */
  async signIn(name: string): Promise<void> {
    const email = `${name}@example.com`
    const before = this.#computer.lastOpened()
    const signedIn = this.page.evaluate('window.quillVane.authStartGoogleLogin().then(() => {}, () => {})')
    signedIn.catch(() => {})
    let address: string | undefined
    while (!address || address === before) {
      await new Promise((resolve) => setTimeout(resolve, 50))
      address = this.#computer.lastOpened()
    }
    const link = await signInInBrowser(address, name)
    // The new account gets a page of its own, and only that one is worth asking.
    await this.page.evaluate('window.isOfEarlierAccount = true')
    await this.#computer.followLink(link)
    await this.page.waitForFunction((expected) => {
      const page = window as unknown as { quillVane: Api; isOfEarlierAccount?: true }
      return (
        !page.isOfEarlierAccount &&
        page.quillVane
          .accountRendererReady()
          .then(() => page.quillVane.authGetSession())
          .then(
            (session) => session?.user.email === expected,
            () => false,
          )
      )
    }, email)
  }

  /** The processes that the main process has started: the browser. */
  #children(): number[] {
    const children = readFileSync(`/proc/${this.mainPid}/task/${this.mainPid}/children`, 'utf8')
    return children.trim().split(' ').map(Number)
  }

  /** Ends main process and browser at once, as a power cut would. */
  async killAll(): Promise<void> {
    for (const pid of this.#children()) process.kill(pid, 'SIGKILL')
    await this.kill()
  }

  /** Ends the main process as a crash would, and waits until everything that it held is gone. */
  async kill(): Promise<void> {
    const ended = once(this.process, 'exit')
    process.kill(this.mainPid, 'SIGKILL')
    await ended
  }

  /** Ends the browser as a crash would, and drives the one that takes its place. */
  async killBrowser(): Promise<void> {
    const gone = new Promise((resolve) => this.browser.once('disconnected', resolve))
    const children = this.#children()
    const portFile = join(this.#computer.dataFolder, 'data', 'chromium', 'DevToolsActivePort')
    rmSync(portFile) // or the next browser might be looked for at the port of this one
    for (const pid of children) process.kill(pid, 'SIGKILL')
    await gone
    const deadline = Date.now() + 60_000
    for (;;) {
      await new Promise((resolve) => setTimeout(resolve, 100))
      try {
        const [port] = readFileSync(portFile, 'utf8').split('\n')
        this.browser = await connect(`http://127.0.0.1:${port}`)
        if (this.windows.length > 0) return
      } catch (error) {
        if (Date.now() > deadline) throw error
      }
    }
  }

  /** Asks the program to end, as the system would, and waits until it has. */
  async quit(): Promise<number | null> {
    if (this.process.exitCode !== null && isAlive(this.mainPid)) {
      // It has taken the place of the one that the test has started.
      process.kill(this.mainPid, 'SIGTERM')
      while (isAlive(this.mainPid)) await new Promise((resolve) => setTimeout(resolve, 50))
    }
    this.process.kill('SIGTERM')
    return this.process.exitCode ?? ((await once(this.process, 'exit')) as [number | null])[0]
  }
}
