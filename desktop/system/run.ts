import { spawn } from 'node:child_process'
import { inFreshContext } from '../fresh-context.ts'

/** Runs a small program of the system to its end. No shell reads the arguments. */
export function run(program: string, args: readonly string[]): Promise<void> {
  return inFreshContext(
    () =>
      new Promise((resolve, reject) => {
        const child = spawn(program, args, { stdio: 'ignore' })
        child.on('error', reject)
        child.on('exit', (code) => {
          if (code === 0) resolve()
          else reject(new Error(`"${program} ${args.join(' ')}" failed`))
        })
      }),
  )
}
