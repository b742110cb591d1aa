import type { LintConfig, LintConfigSnapshot, LintRequest } from '../../../shared/lint/index.ts'
import { scheduleIdle } from '../place/schedule-idle.ts'
import { answerLintRequest } from './answer-request.ts'
import type { LintHost, LintListener } from './lint-host.ts'

/** Few enough that a key waits for none of them. */
const PARAGRAPHS_PER_SLICE = 10

const loadEngine = () => import('../../../shared/lint/engine/index.ts')
type Engine = Awaited<ReturnType<typeof loadEngine>>

/**
 * Checks on the page itself, a few paragraphs at a time whenever it has nothing else to do. What is said about a chapter as a
 * whole would hold the page up, and is left out.
 */
export function createIdleHost({
  onResponse,
  onStatus,
}: Pick<LintListener, 'onResponse' | 'onStatus'>): LintHost {
  let engine: Engine | undefined
  let config: LintConfig | undefined
  let waiting: LintRequest[] = []
  let stopWaiting: (() => void) | undefined
  let latestConfig = 0

  const report = (lexiconUnavailable: boolean) =>
    onStatus({ kind: 'idle', chapterStatsDisabled: true, lexiconUnavailable })

  const check = () => {
    stopWaiting = undefined
    const [request] = waiting
    if (!engine || !config || request?.kind !== 'paragraphs') return
    const paragraphs = request.paragraphs.slice(0, PARAGRAPHS_PER_SLICE)
    const rest = request.paragraphs.slice(PARAGRAPHS_PER_SLICE)
    waiting = [...(rest.length > 0 ? [{ ...request, paragraphs: rest }] : []), ...waiting.slice(1)]
    onResponse(answerLintRequest(engine.runLintRequest, { ...request, paragraphs }, config))
    goOn()
  }
  const goOn = () => {
    if (waiting.length > 0) stopWaiting ??= scheduleIdle(check)
  }
  const setUp = async (snapshot: LintConfigSnapshot) => {
    const call = ++latestConfig
    config = undefined
    waiting = []
    try {
      engine = await loadEngine()
      if (call !== latestConfig) return
      config = engine.createLintEngine(snapshot).config
      report(false)
      goOn()
    } catch (error) {
      console.error('[lint] The prose check could not be set up:', error)
      report(true)
    }
  }
  report(false)
  return {
    setConfig: (snapshot) => void setUp(snapshot),
    post(request) {
      if (request.kind !== 'paragraphs') return
      waiting.push(request)
      goOn()
    },
    dispose() {
      latestConfig++
      config = undefined
      waiting = []
      stopWaiting?.()
    },
  }
}
