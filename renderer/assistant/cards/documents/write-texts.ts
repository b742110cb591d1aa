import type { MessageKey } from '../../../shell/index.ts'
import { toolCard } from '../registry.ts'

export type WriteOutcome = 'changed' | 'same' | 'refused' | 'failed'
type WriteTexts = Record<'write' | 'change' | WriteOutcome, MessageKey>

const DOCUMENT: WriteTexts = {
  write: 'ai.assistant.document.write',
  change: 'ai.assistant.document.change',
  changed: 'ai.assistant.document.changed',
  same: 'ai.assistant.document.same',
  refused: 'ai.assistant.document.refused',
  failed: 'ai.assistant.document.failed',
}

/** What a chapter tells is noted down beside it; the chapter itself stays as it is. */
const STORY_RECORD: WriteTexts = {
  write: 'ai.assistant.storyRecord.change',
  change: 'ai.assistant.storyRecord.change',
  changed: 'ai.assistant.storyRecord.changed',
  same: 'ai.assistant.storyRecord.changed',
  refused: 'ai.assistant.storyRecord.refused',
  failed: 'ai.assistant.storyRecord.failed',
}

/** How a change is spoken of, from the proposal to what became of it. */
export const writeTextsOf = (toolName: string): WriteTexts =>
  toolCard(toolName) === 'storyRecord' ? STORY_RECORD : DOCUMENT
