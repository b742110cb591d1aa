import { parentPort, workerData } from 'node:worker_threads'
import { type PlainTextJob, runPlainTextJob } from './plain-text-job.ts'

/** The thread that reads one file which an author hands over, and answers once. */
parentPort?.postMessage(await runPlainTextJob(workerData as PlainTextJob))
