import { startProgram } from '../main/start/program.ts'

// The program as it is, with a way to open a further window, which authors have none for: a signal opens one.
const main = await startProgram(process.argv.slice(2))
process.on('SIGUSR2', () => void main.application.openWindow())
