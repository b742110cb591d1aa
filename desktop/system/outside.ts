import { spawn } from 'node:child_process'
import { inFreshContext } from '../fresh-context.ts'

/** A system's opener answers at once; one that still runs after this time has taken the address. */
const ANSWER_MS = 3_000

/** Hands an address or a folder to the system, as one argument that no shell ever reads. */
export function openOutside(target: string): Promise<void> {
  const [program, args] = opener(target)
  return inFreshContext(
    () =>
      new Promise((resolve, reject) => {
        const child = spawn(program, args, { stdio: 'ignore', detached: true })
        child.unref()
        const taken = setTimeout(resolve, ANSWER_MS)
        taken.unref()
        child.on('error', reject)
        child.on('exit', (code) => {
          clearTimeout(taken)
          if (code === 0) resolve()
          else reject(new Error(`The system has no program that opens "${target}"`))
        })
      }),
  )
}

function opener(target: string): [string, string[]] {
  if (process.platform === 'darwin') return ['open', [target]]
  if (process.platform === 'win32') return ['rundll32', ['url.dll,FileProtocolHandler', target]]
  return ['xdg-open', [target]]
}
