import { parentPort, workerData } from 'node:worker_threads'
import { parseBookPage, type WebParserJob } from './parse.ts'

/** The thread that reads one page of a book, and answers once. */
parentPort?.postMessage(parseBookPage(workerData as WebParserJob))
