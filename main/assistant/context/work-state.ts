import { WORK_STATE_INSTRUCTION } from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import type { TranscriptItem } from '../record/index.ts'
import { buildCurrentTimeContext } from './current-time.ts'

/** Of settled effects only the latest are listed; they stand in the transcript anyway. */
const LISTED_SETTLED_EFFECTS = 5

/**
 * What a run is told behind everything that was said, anew for each request: the hour, and what its own calls may have
 * changed. Only behind the author's words, or while an effect is in doubt: many models take a message that follows a
 * result or a notice for a new question.
 */
export function buildWorkState(
  items: readonly TranscriptItem[],
  runId: string,
  language: NarrativeLanguage,
): string | null {
  const effects = items
    .flatMap((item) => (item.kind === 'tool_step' && item.runId === runId ? item.calls : []))
    .filter(({ effectClass }) => effectClass !== 'read_only')
    .map(({ toolName, verdict }) => ({ toolName, outcome: verdict.category }))
  const isSettled = ({ outcome }: { outcome: string }) => outcome === 'committed' || outcome === 'succeeded'
  const settled = effects.filter(isSettled)
  const unresolved = effects.filter(({ outcome }) => outcome === 'unknown')
  const last = items.at(-1)
  if (!unresolved.length && !(last?.kind === 'text' && last.role === 'user')) return null
  const time = buildCurrentTimeContext(language)
  if (!unresolved.length && !settled.length) return time
  const listed = [...unresolved, ...settled.slice(-LISTED_SETTLED_EFFECTS)]
  const olderSettledEffects = Math.max(0, settled.length - LISTED_SETTLED_EFFECTS)
  return [time, WORK_STATE_INSTRUCTION, JSON.stringify({ effects: listed, olderSettledEffects })].join('\n')
}
