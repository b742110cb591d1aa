import { spawn } from 'node:child_process'
import { inFreshContext } from '../fresh-context.ts'

/** Some openers run as long as the program that they started; by then they have taken the address. */
const TAKEN_AFTER_MS = 3_000

/** Hands an address or a folder to the system, as one argument that no shell ever reads. */
export async function openOutside(target: string): Promise<void> {
  const [program, args] = opener(target)
  return inFreshContext(
    () =>
      new Promise((resolve, reject) => {
        const child = spawn(program, args, { stdio: 'ignore', detached: true })
        const taken = setTimeout(() => {
          child.unref()
          resolve()
        }, TAKEN_AFTER_MS)
        child.on('error', (error) => {
          clearTimeout(taken)
          reject(error)
        })
        child.on('exit', (code) => {
          clearTimeout(taken)
          if (code === 0) resolve()
          else reject(new Error(`The system has no program that opens "${target}"`))
        })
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
