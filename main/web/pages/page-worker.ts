import { parentPort, workerData } from 'node:worker_threads'
import { type PageJob, readPageText } from './page-text.ts'

/** The thread that reads one long page, and answers once. */
parentPort?.postMessage(await readPageText(workerData as PageJob))
