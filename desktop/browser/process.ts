import { spawn, spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import { inFreshContext } from '../fresh-context.ts'
import { findBrowser, SWITCHES_OF_ROOT } from './installed.ts'
import { DevToolsPipe } from './pipe.ts'

interface BrowserSettings {
  name: string
  profile: string
  locale: string
  headless: boolean
  devtoolsPort: number | undefined
  /** The address on which the first window starts. */
  firstPage: string
  /** Pages that name a proxy of their own reach the network through it; the browser itself never does. */
  mayUseProxies?: boolean
}

/** A browser process of the program's own, driven over a pipe that no other program can reach. */
export interface RunningBrowser {
  readonly pipe: DevToolsPipe
  /** Resolves when the process is gone; `isLost` when it did not end in order. */
  readonly ended: Promise<{ isLost: boolean }>
  /** Host and port for DevTools clients, when a port was asked for. */
  readonly devtools: string | undefined
  openAppWindow(page: string): Promise<void>
  close(): Promise<void>
}

// Pages get everything from the main process. Without these two the browser talks to its maker from the
// first second, whatever the other switches say.
const NO_NETWORK = '--host-resolver-rules=MAP * ~NOTFOUND'
const LOCAL_PROXIES_ONLY = `${NO_NETWORK}, EXCLUDE 127.0.0.1`
const QUIET = [
  // Without it a bar over the page warns of the switches that this program needs.
  '--test-type',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--disable-extensions',
  '--hide-crash-restore-bubble',
  // Of two such switches the browser takes the last. Upgrades would cost each http address a second attempt. By the last two
  // some versions call their own search engine for each hidden page, through its proxy.
  '--disable-features=Translate,HttpsUpgrades,PreconnectToSearch,AimEnabled',
  // Two fingers would enlarge the page past the program's own zoom, and no key would take it back.
  '--disable-pinch',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  // Without it pages have no voice there.
  ...(process.platform === 'linux' ? ['--enable-speech-dispatcher'] : []),
]
const FIRST_PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
}
/** A call between browsers passes by every switch above: a page could reach any address through it. */
const WEBRTC = { ip_handling_policy: 'disable_non_proxied_udp' }
const FORBIDDEN =
  'The installed browser lets no program drive it. Its administrator probably forbids remote debugging ' +
  '(policy "RemoteDebuggingAllowed"). Install another Chromium, Chrome or Edge and name it in LARKSPINDLE_BROWSER'
const NO_DISPLAY =
  'There is no display to open a window on. To run the program without one: npm start -- --headless'
const HAND_OVER_LIMIT_MS = 10_000
const CLOSE_LIMIT_MS = 5_000
const ANSWER_LIMIT_MS = 18_000
/** How long a browser may need to end after the program that drove it was killed. */
const PREDECESSOR_LIMIT_MS = 10_000

/**
 * Starts the browser and resolves once it has answered what `connect` sends. Those commands reach it before
 * it opens its first window.
 */
export async function startBrowser(
  settings: BrowserSettings,
  connect: (pipe: DevToolsPipe) => Promise<unknown>[],
): Promise<RunningBrowser> {
  const startedAt = performance.now()
  for (;;) {
    const browser = launch(settings)
    const silent = setTimeout(() => browser.refuse(), ANSWER_LIMIT_MS)
    try {
      const [devtools] = await Promise.all([
        settings.devtoolsPort === undefined ? undefined : browser.listening,
        ...connect(browser.pipe),
      ])
      return { ...browser, devtools }
    } catch (error) {
      if (!browser.pipe.isClosed) {
        await browser.close()
        throw error
      }
    } finally {
      clearTimeout(silent)
    }
    const { isLost } = await browser.ended
    if (browser.isRefused) throw new Error(FORBIDDEN)
    if (isLost && lacksDisplay(settings)) throw new Error(NO_DISPLAY)
    if (isLost) throw new Error(`The browser could not start. ${browser.complaints}`)
    // One that ends in order without an answer has handed its window to another process with the same
    // profile: the browser of a killed program, which is just ending.
    if (performance.now() - startedAt > PREDECESSOR_LIMIT_MS) {
      throw new Error('Another browser process uses the folder of this program and does not end')
    }
    await wait(100)
  }
}

function lacksDisplay({ headless }: BrowserSettings): boolean {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  return process.platform === 'linux' && !headless && !DISPLAY && !WAYLAND_DISPLAY
}

function launch(settings: BrowserSettings) {
  const { name, profile, locale, headless, devtoolsPort, firstPage, mayUseProxies = false } = settings
  const program = findBrowser()
  writePreferences(profile, locale)
  const common = [
    `--user-data-dir=${profile}`,
    `--class=${name}`,
    `--lang=${locale}`,
    ...QUIET,
    '--no-proxy-server',
    mayUseProxies ? LOCAL_PROXIES_ONLY : NO_NETWORK,
    ...SWITCHES_OF_ROOT,
  ]
  const driven = ['--remote-debugging-pipe=cbor']
  if (headless) driven.push('--headless=new')
  if (devtoolsPort !== undefined) driven.push(`--remote-debugging-port=${devtoolsPort}`)

  return inFreshContext(() => {
    const child = spawn(program, [...common, ...driven, `--app=${firstPage}`], {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: withAllLetters(process.env),
      // A process group of its own, so that Ctrl+C in the terminal reaches the program alone.
      detached: process.platform !== 'win32',
    })
    const [, , errors, toBrowser, fromBrowser] = child.stdio
    const pipe = new DevToolsPipe(toBrowser as Writable, fromBrowser as Readable)
    const says = createInterface({ input: errors as Readable })
    let isClosing = false
    const kill = () => {
      // With everything that it has started, where the system knows groups of processes.
      if (child.pid === undefined || process.platform === 'win32') return void child.kill('SIGKILL')
      try {
        process.kill(-child.pid, 'SIGKILL')
      } catch {
        // It has ended by itself.
      }
    }
    const browser = {
      pipe,
      isRefused: false,
      /** The end of what the browser wrote to its terminal. */
      complaints: '',
      ended: new Promise<{ isLost: boolean }>((resolve) => {
        child.on('error', () => resolve({ isLost: true }))
        child.on('exit', (code) => resolve({ isLost: code !== 0 && !isClosing }))
      }),
      /** Resolves with host and port when DevTools clients can come; only when a port was asked for. */
      listening: new Promise<string>((resolve, reject) => {
        says.on('line', (line) => {
          const address = /^DevTools listening on ws:\/\/([^/]+)/.exec(line)?.[1]
          if (address) resolve(address)
          if (line.includes('Cannot start http server'))
            reject(new Error(`Another program uses the port ${devtoolsPort}`))
        })
      }),
      async openAppWindow(page: string) {
        if (headless) {
          await pipe.session().send('Target.createTarget', { url: page, newWindow: true })
          return
        }
        // A second process hands the page to the running browser and ends: only so it gets an app window.
        await new Promise<void>((resolve, reject) => {
          spawn(program, [...common, `--app=${page}`], { stdio: 'ignore', timeout: HAND_OVER_LIMIT_MS })
            .on('exit', (code) => (code === 0 ? resolve() : reject(new Error('The browser opens no window'))))
            .on('error', reject)
        })
      },
      refuse() {
        browser.isRefused = true
        kill()
      },
      async close() {
        isClosing = true
        const hung = setTimeout(kill, CLOSE_LIMIT_MS)
        pipe
          .session()
          .send('Browser.close')
          .catch(() => {}) // it is going already
        await browser.ended
        clearTimeout(hung)
      },
    }
    says.on('line', (line) => {
      browser.complaints = `${browser.complaints}${line}\n`.slice(-500)
      if (line.includes('remote debugging is disallowed')) browser.refuse()
    })
    return browser
  })
}

/**
 * Without a language, or with one that is not installed, the system counts only English letters. Files named in
 * any others can then not be chosen, and a profile in a folder with such a name makes the browser hang.
 */
function withAllLetters(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  if (process.platform !== 'linux') return environment
  const { stdout } = spawnSync('locale', ['charmap'], { env: environment, encoding: 'utf8' })
  return stdout?.startsWith('ANSI') ? { ...environment, LC_ALL: 'C.UTF-8' } : environment
}

function writePreferences(profile: string, locale: string) {
  const path = join(profile, 'Default', 'Preferences')
  const stored = readPreferences(path)
  if (isDeepStrictEqual(stored?.webrtc, WEBRTC)) return
  mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
  // By itself a page hears the language of the browser's own texts, and many browsers bring only English ones.
  const intl = { selected_languages: locale }
  const preferences = { ...(stored ?? { ...FIRST_PREFERENCES, intl }), webrtc: WEBRTC }
  writeFileSync(`${path}.new`, JSON.stringify(preferences), { mode: 0o600 })
  renameSync(`${path}.new`, path)
}

/** The browser begins anew when it cannot read them, and so do we. */
function readPreferences(path: string): Record<string, unknown> | undefined {
  try {
    return JSON.parse(readFileSync(path, 'utf8')) as Record<string, unknown>
  } catch {
    return undefined
  }
}
