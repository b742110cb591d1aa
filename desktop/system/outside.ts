import { spawn } from 'node:child_process'
import { findBrowser, SWITCHES_OF_ROOT } from '../browser/index.ts'
import { inFreshContext } from '../fresh-context.ts'

/** Some openers run as long as the program that they started; by then they have taken the address. */
const TAKEN_AFTER_MS = 3_000

/** Hands an address or a folder to the system, as one argument that no shell ever reads. */
export async function openOutside(target: string): Promise<void> {
  const [program, args] = opener(target)
  if (await takes(program, args)) return
  // A Linux without a desktop may know no browser, or only one that does not start for root; our windows have one.
  const isPage = process.platform === 'linux' && /^https?:/.test(target)
  if (isPage && (await takes(findBrowser(), [...SWITCHES_OF_ROOT, target]))) return
  throw new Error(`The system has no program that opens "${target}"`)
}

function takes(program: string, args: readonly string[]): Promise<boolean> {
  return inFreshContext(
    () =>
      new Promise((resolve) => {
        const child = spawn(program, args, { stdio: 'ignore', detached: true })
        const taken = setTimeout(() => {
          child.unref()
          resolve(true)
        }, TAKEN_AFTER_MS)
        const end = (isTaken: boolean) => {
          clearTimeout(taken)
          resolve(isTaken)
        }
        child.on('error', () => end(false))
        child.on('exit', (code) => end(code === 0))
      }),
  )
}

function opener(target: string): [string, string[]] {
  // What begins with a dash would be read as an option.
  if (target.startsWith('-')) throw new Error(`"${target}" is neither an address nor a folder`)
  if (process.platform === 'darwin') return ['open', [target]]
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', target]]
  return ['xdg-open', [target]]
}
