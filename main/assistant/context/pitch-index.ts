import { PITCH_BRIEF_SECTION_KEYS } from '../../../shared/assistant/pitch-brief.ts'
import type { Connection } from '../../runtime/index.ts'
import { getActiveAgentCommand, getBrief, isPitchBriefConsumed, sectionsOf } from '../record/index.ts'

/** Tells a conversation without a novel what it can write its idea into, by the names that the document tools take. */
export function buildPitchIndex(connection: Connection, sessionId: string): string | null {
  const brief = getBrief(connection, sessionId)
  if (isPitchBriefConsumed(brief) || getActiveAgentCommand(connection, sessionId)?.projectId) return null
  const sections = sectionsOf(brief)
  const index = PITCH_BRIEF_SECTION_KEYS.map((name) => ({
    kind: 'pitch-section',
    name,
    version: sections[name].version,
  }))
  return `Pitch index: ${JSON.stringify(index)}`
}
