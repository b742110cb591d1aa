import { WORK_STATE_INSTRUCTION } from '../../prompts/index.ts'
import type { TranscriptItem } from '../record/index.ts'

/** Of settled effects only the latest are listed; they stand in the transcript anyway. */
const LISTED_SETTLED_EFFECTS = 5

/** What a run's own calls may have changed, while that is in doubt. It stands behind everything that was said. */
export function buildWorkState(items: readonly TranscriptItem[], runId: string): string | null {
  const effects = items
    .flatMap((item) => (item.kind === 'tool_step' && item.runId === runId ? item.calls : []))
    .filter(({ effectClass }) => effectClass !== 'read_only')
    .map(({ toolName, verdict }) => ({ toolName, outcome: verdict.category }))
  const isSettled = ({ outcome }: { outcome: string }) => outcome === 'committed' || outcome === 'succeeded'
  const settled = effects.filter(isSettled)
  const unresolved = effects.filter(({ outcome }) => outcome === 'unknown')
  if (!unresolved.length) return null
  const listed = [...unresolved, ...settled.slice(-LISTED_SETTLED_EFFECTS)]
  const olderSettledEffects = Math.max(0, settled.length - LISTED_SETTLED_EFFECTS)
  return [WORK_STATE_INSTRUCTION, JSON.stringify({ effects: listed, olderSettledEffects })].join('\n')
}
