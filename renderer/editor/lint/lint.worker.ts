/*
 * Runs the prose engine in a worker, answering each lint request by the latest configuration.
 * Requests that come while there is none get no reply.
 */
import { createLintEngine, runLintRequest } from '../../../shared/lint/engine/index.ts'
import type { LintConfig, LintConfigSnapshot, LintRequest } from '../../../shared/lint/index.ts'
import { answerLintRequest } from './answer-request.ts'
import type { LintReply } from './lint-host.ts'

/** What the worker hears. Each configuration takes the place of the one before. */
export type LintWorkerMessage =
  | { type: 'config'; snapshot: LintConfigSnapshot }
  | { type: 'lint'; request: LintRequest }

let config: LintConfig | undefined

const reply = (answer: LintReply) => postMessage(answer)

addEventListener('message', ({ data }: MessageEvent<LintWorkerMessage>) => {
  if (data.type === 'config') {
    // Cleared first, so that a snapshot that fails leaves no older configuration in use. The error
    // is caught and sent as a message, so the host does not replace the worker.
    config = undefined
    try {
      config = createLintEngine(data.snapshot).config
    } catch (error) {
      console.error('[lint] The prose check could not be set up:', error)
      reply({ type: 'error' })
    }
  } else if (config)
    reply({ type: 'result', response: answerLintRequest(runLintRequest, data.request, config) })
})
