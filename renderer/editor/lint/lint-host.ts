import type { LintConfigSnapshot, LintRequest, LintResponse } from '../../../shared/lint/index.ts'
import type { LintHostStatus } from '../../shell/index.ts'
import { createIdleHost } from './idle-host.ts'
import type { LintWorkerMessage } from './lint.worker.ts'

/** An error says that the configuration is of no use. */
export type LintReply = { type: 'result'; response: LintResponse } | { type: 'error' }

export interface LintListener {
  onResponse: (response: LintResponse) => void
  onStatus: (status: LintHostStatus) => void
  /** What was asked and not answered yet is lost. */
  onLoss: () => void
}

/** Checks prose beside the page, so that nobody who types waits for it. */
export interface LintHost {
  setConfig: (snapshot: LintConfigSnapshot) => void
  post: (request: LintRequest) => void
  dispose: () => void
}

/**
 * Checks in a worker. One that fails is replaced once; after that the page checks by itself whenever it has nothing else to
 * do.
 */
export function createLintHost(listener: LintListener): LintHost {
  let snapshot: LintConfigSnapshot | undefined
  let worker: Worker | undefined
  let idleHost: LintHost | undefined
  let wasReplaced = false
  let lexiconUnavailable = false

  const tell = (message: LintWorkerMessage) => worker?.postMessage(message)
  const report = () => listener.onStatus({ kind: 'worker', chapterStatsDisabled: false, lexiconUnavailable })
  const receive = ({ data }: MessageEvent<LintReply>) => {
    if (data.type === 'result') return listener.onResponse(data.response)
    lexiconUnavailable = true
    report()
  }
  const start = () => {
    worker = new Worker(new URL('./lint.worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', receive)
    worker.addEventListener('error', replace)
    if (snapshot) tell({ type: 'config', snapshot })
  }
  const replace = () => {
    worker?.terminate()
    worker = undefined
    if (wasReplaced) checkInIdleTime()
    else {
      wasReplaced = true
      startOrDoWithout()
    }
    listener.onLoss()
  }
  const checkInIdleTime = () => {
    idleHost = createIdleHost(listener)
    if (snapshot) idleHost.setConfig(snapshot)
  }
  const startOrDoWithout = () => {
    try {
      start()
    } catch (error) {
      console.warn('The prose check has no worker:', error)
      checkInIdleTime()
    }
  }
  startOrDoWithout()
  if (worker) report()
  return {
    setConfig(next) {
      snapshot = next
      if (idleHost) return idleHost.setConfig(next)
      if (lexiconUnavailable) {
        lexiconUnavailable = false
        report()
      }
      tell({ type: 'config', snapshot: next })
    },
    post(request) {
      if (idleHost) idleHost.post(request)
      else tell({ type: 'lint', request })
    },
    dispose() {
      worker?.terminate()
      worker = undefined
      idleHost?.dispose()
    },
  }
}
