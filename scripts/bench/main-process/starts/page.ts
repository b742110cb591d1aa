import { isMainThread, parentPort } from 'node:worker_threads'

/** Milliseconds on a clock that all threads share. */
export const moment = () => Number(process.hrtime.bigint()) / 1e6

// A page in which somebody types: it says when each key was pressed, however busy the program is then.
if (!isMainThread)
  parentPort!.on('message', (pauseMs: number) => setTimeout(() => parentPort!.postMessage(moment()), pauseMs))
