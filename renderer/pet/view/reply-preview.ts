import { projectAssistantJournal } from '../../../shared/assistant/turn/index.ts'
import { quillVane, useRead } from '../../shell/index.ts'
import type { PetRun } from '../status.ts'

const LONGEST = 120
/** The last words of a run stand right before its end. */
const LAST_EVENTS = 32

/** The first words of an answer, without the signs that only lay it out. */
export function petReplyPreview(markdown: string): string {
  const plain = markdown
    .replaceAll(/^ {0,3}(```|~~~)[\s\S]*?(^ {0,3}\1[^\n]*$|$(?![\s\S]))/gm, ' ')
    .replaceAll(/!\[[^\]]*\]\([^)]*\)/g, ' ')
    .replaceAll(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replaceAll(/^ {0,3}(?:(?:#{1,6}|>|[-*+]|\d+[.)])[ \t]+)+/gm, '')
    .replaceAll(/[*_~`]/g, '')
    .replaceAll(/\s+/g, ' ')
    .trim()
  const signs = Array.from(plain.slice(0, 4 * LONGEST))
  return signs.length > LONGEST ? `${signs.slice(0, LONGEST).join('').trimEnd()}…` : plain
}

/** What the run has answered, in short; empty until that is known. */
export function usePetReplyPreview(run: PetRun | undefined, isEnabled: boolean): string {
  const { value } = useRead(
    `pet-reply:${run?.runId}`,
    async () => {
      if (!run) return ''
      const { runId, sessionId, lastEventSequence } = run
      const afterSequence = Math.max(0, lastEventSequence - LAST_EVENTS)
      const events = await quillVane.joinAiAssistantRun({ runId, sessionId, afterSequence })
      const last = projectAssistantJournal(runId, events).items.findLast((item) => item.kind === 'text')
      return last?.kind === 'text' ? petReplyPreview(last.text) : ''
    },
    { isEnabled: isEnabled && run !== undefined },
  )
  return (isEnabled && run && value) || ''
}
