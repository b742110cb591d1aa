/*
 * Starts the program with the arguments after the first two.
 */
import { startProgram } from './start/program.ts'

await startProgram(process.argv.slice(2))
