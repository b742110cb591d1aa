import { parentPort, workerData } from 'node:worker_threads'
import { type HitsJob, parseSearchHtml } from './read-hits.ts'

/** The thread that reads one page of search results, and answers once. */
parentPort?.postMessage(parseSearchHtml(workerData as HitsJob))
