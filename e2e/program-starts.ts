import { Computer, type Program } from './program.ts'

/**
 * Once, before the first test: where the program shows nothing, every test would wait for minutes to say so. Then somebody
 * signs in, for all tests that begin where that has been done. The processes that run the tests inherit what stands in the
 * environment.
 */
export default async function prepareTheProgram(): Promise<() => Promise<void>> {
  const computer = new Computer()
  let program: Program | undefined
  try {
    program = await withinAMinute('It has drawn no first page', greeted(computer))
    await withinAMinute('Nobody could sign in', program.signIn('lin'))
    // It opens by itself, over what a test wants to press.
    await program.ask((api) => api.updateAppPreferences({ aiQualityGuideCompleted: true }))
    await program.quit()
  } catch (error) {
    process.env[program ? 'SIGN_IN_FAULT' : 'PROGRAM_FAULT'] = (error as Error).message
  }
  process.env.SIGNED_IN_COMPUTER = computer.folder
  return () => computer.dispose()
}

async function greeted(computer: Computer): Promise<Program> {
  const program = await computer.start()
  await program.page.getByText('Look around first').waitFor()
  return program
}

async function withinAMinute<T>(complaint: string, task: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const timeout = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(`${complaint} within a minute.`)), 60_000)
  })
  task.catch(() => {})
  try {
    return await Promise.race([task, timeout])
  } finally {
    clearTimeout(timer)
  }
}
