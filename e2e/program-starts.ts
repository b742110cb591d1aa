import { Computer } from './program.ts'

/** Once, before the first test: where the program shows nothing, every test would wait for minutes to say so. */
export default async function tryTheProgram(): Promise<void> {
  const computer = new Computer()
  const greeting = computer.start().then(({ page }) => page.getByText('Look around first').waitFor())
  let timer: NodeJS.Timeout | undefined
  const timeout = new Promise((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error('It has drawn no first page within a minute.')), 60_000)
  })
  try {
    await Promise.race([greeting, timeout])
  } catch (error) {
    // The processes that run the tests inherit it.
    process.env.PROGRAM_FAULT = (error as Error).message
  } finally {
    clearTimeout(timer)
    greeting.catch(() => {})
    await computer.dispose()
  }
}
