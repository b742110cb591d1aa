import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { inFreshContext } from '../fresh-context.ts'
import { findBrowser } from './installed.ts'
import { DevToolsPipe } from './pipe.ts'

export interface BrowserSettings {
  name: string
  profile: string
  locale: string
  headless: boolean
  devtoolsPort: number | undefined
  /** The address on which the first window starts. */
  firstPage: string
}

/** A browser process of the program's own, driven over a pipe that no other program can reach. */
export interface RunningBrowser {
  pipe: DevToolsPipe
  pid: number
  /** Resolves when the process is gone; `isLost` when it neither was told to end nor ended in order. */
  ended: Promise<{ isLost: boolean }>
  openAppWindow(page: string): Promise<void>
  close(): Promise<void>
}

// Pages get everything from the main process. Without these two the browser talks to its maker from the
// first second, whatever the other switches say.
const NO_NETWORK = ['--no-proxy-server', '--host-resolver-rules=MAP * ~NOTFOUND']
const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--disable-extensions',
  '--hide-crash-restore-bubble',
  '--disable-features=Translate',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
]
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
}
const CLOSE_LIMIT_MS = 5_000

export function startBrowser(settings: BrowserSettings): RunningBrowser {
  const { name, profile, locale, headless, devtoolsPort, firstPage } = settings
  const preferences = join(profile, 'Default', 'Preferences')
  if (!existsSync(preferences)) {
    mkdirSync(join(profile, 'Default'), { recursive: true, mode: 0o700 })
    writeFileSync(preferences, JSON.stringify(PREFERENCES), { mode: 0o600 })
  }
  const program = findBrowser()
  // Root cannot have the browser's sandbox; --test-type hides the bar that says so.
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
  const common = [`--user-data-dir=${profile}`, `--class=${name}`, `--lang=${locale}`, ...asRoot]
  const switches = [...common, ...QUIET, ...NO_NETWORK, '--remote-debugging-pipe=cbor']
  if (headless) switches.push('--headless=new')
  if (devtoolsPort !== undefined) switches.push(`--remote-debugging-port=${devtoolsPort}`)

  return inFreshContext(() => {
    const child = spawn(program, [...switches, `--app=${firstPage}`], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      // A process group of its own: Ctrl+C in the terminal ends the program in order, not the browser under it.
      detached: process.platform !== 'win32',
    })
    const pipe = new DevToolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
    let isClosing = false
    const ended = new Promise<{ isLost: boolean }>((resolve, reject) => {
      child.on('error', reject)
      child.on('exit', (code) => resolve({ isLost: code !== 0 && !isClosing }))
    })
    return {
      pid: child.pid ?? 0,
      pipe,
      ended,
      async openAppWindow(page) {
        if (headless) {
          await pipe.session().send('Target.createTarget', { url: page, newWindow: true })
          return
        }
        // A second process hands the page to the running browser and ends: only so it gets an app window.
        await new Promise((resolve, reject) => {
          spawn(program, [...common, `--app=${page}`], { stdio: 'ignore' })
            .on('exit', resolve)
            .on('error', reject)
        })
      },
      async close() {
        isClosing = true
        pipe
          .session()
          .send('Browser.close')
          .catch(() => {})
        const hung = setTimeout(() => child.kill('SIGKILL'), CLOSE_LIMIT_MS)
        await ended
        clearTimeout(hung)
      },
    }
  })
}
