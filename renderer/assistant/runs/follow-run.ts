import type { AssistantRunEvent, RunIdentity } from '../../../shared/assistant/index.ts'
import { applyRunEvent, type AssistantTurn, emptyTurn } from '../../../shared/assistant/turn/index.ts'
import type { quillVane } from '../../shell/index.ts'

export type FollowApi = Pick<typeof quillVane, 'onAiAssistantRunStream' | 'joinAiAssistantRun'>
export type NewsListener = NonNullable<Parameters<FollowApi['onAiAssistantRunStream']>[1]['onNews']>

export interface RunFollower {
  readonly runId: string
  /** Reads what was never pushed, when somebody knows of a later event. */
  catchUp: (knownSequence: number) => Promise<void>
  leave: () => void
}

/**
 * A page's view of one run. A reload, a second window and an answer given elsewhere are one case: it listens first, reads
 * the journal then, and drops what it has seen.
 */
export function followRun(
  api: FollowApi,
  run: RunIdentity,
  { onTurn, onNews }: { onTurn: (turn: AssistantTurn) => void; onNews: NewsListener },
): RunFollower {
  let turn = emptyTurn(run.runId)
  let last = 0
  /** Nothing is missing before what comes next. Until then it has to wait. */
  let isWhole = false
  let early: AssistantRunEvent[] = []
  let reading: Promise<void> | undefined

  function take(events: readonly AssistantRunEvent[]): void {
    const before = turn
    for (const event of events) {
      if (event.sequence <= last) continue
      last = event.sequence
      turn = applyRunEvent(turn, event)
    }
    if (turn !== before) onTurn(turn)
  }

  async function read(): Promise<void> {
    isWhole = false
    const stored = await api.joinAiAssistantRun({ ...run, afterSequence: last })
    isWhole = true
    take([...stored, ...early])
    early = []
  }

  const readOnce = () =>
    (reading ??= read().finally(() => {
      reading = undefined
    }))

  const leave = api.onAiAssistantRunStream(run.runId, {
    onJournal(event) {
      if (isWhole) return take([event])
      early.push(event)
      // A read that failed is tried again with the next event.
      readOnce().catch(() => {})
    },
    onNews,
  })
  readOnce().catch(() => {})

  return {
    runId: run.runId,
    catchUp: (knownSequence) => (isWhole && knownSequence <= last ? Promise.resolve() : readOnce()),
    leave,
  }
}
