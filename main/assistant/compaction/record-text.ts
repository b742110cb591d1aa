/*
 * Turns transcript items into the plain text that a summariser reads. recordEntry picks a layout
 * by the item's kind and leaves out blank lines; for a tool step it hands each call to toolLine,
 * which decides whether the result is told or only its refs are named. The wording comes from the
 * copy of the given language, and nothing is stored between calls.
 */
import { assistantRuntimeCopy, fillCopy } from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import { type NeutralToolCall, projectToolResult, type TranscriptItem } from '../record/index.ts'
import { RECORDED_RESULT_BYTES } from './limits.ts'
import { refsOf, wantedBy } from './subjects.ts'

const VERDICTS = {
  succeeded: 'succeeded',
  committed: 'committed',
  not_started: 'notStarted',
  failed_before_commit: 'failedBeforeCommit',
  unknown: 'unknown',
  open: 'open',
} as const

interface Place {
  /** Counts backwards: the latest entry is 1. */
  number: number
  /** The assistant has said since what it made of its calls. */
  isAnswered: boolean
}

/** An item as the summariser reads it. */
export function recordEntry(
  item: TranscriptItem,
  { number, isAnswered }: Place,
  language: NarrativeLanguage,
): string {
  const copy = assistantRuntimeCopy[language]
  const entry = (head: string, ...lines: readonly string[]) =>
    [fillCopy(head, { number }), ...lines.filter((line) => line.trim())].join('\n')
  switch (item.kind) {
    case 'summary':
      return entry(copy.summaryEntry, item.text)
    case 'turn_marker':
      // An empty entry still counts as read in recordOf, which drops it only when it joins the
      // text.
      return item.isContinued ? '' : `(${copy.markers[item.terminalKind]})`
    case 'tool_step':
      return entry(
        copy.assistantEntry,
        item.assistantText,
        ...item.calls.map((call) => toolLine(call, isAnswered, language)),
      )
    case 'text': {
      const pictures = (item.images ?? []).map(({ name }) => fillCopy(copy.pictureLeftOut, { name }))
      const author = item.origin === 'reference' ? copy.helperEntry : copy.authorEntry
      return entry(item.role === 'user' ? author : copy.assistantEntry, item.text, ...pictures)
    }
  }
}

/** Much of what a tool has brought can be read again, and of what was written the name is enough. */
function toolLine(call: NeutralToolCall, isAnswered: boolean, language: NarrativeLanguage): string {
  const copy = assistantRuntimeCopy[language]
  const { toolName, effectClass, verdict, wasApproved, refusal, hasResult, result, correctionNote } = call
  const isDone = verdict.category === 'succeeded' || verdict.category === 'committed'
  // A finished write needs no result, since its refs name it. A finished read keeps its result
  // until a later user message follows it, so that the latest findings aren't lost.
  const isKnown = isDone && (effectClass === 'local_write' || (effectClass === 'read_only' && isAnswered))
  // Failed, open and unknown calls show their result if there is one, and so does an answer by the
  // author, even when the call is finished.
  const tells = hasResult && (call.isAuthorAnswer || !isKnown)
  const approval = wasApproved ? copy.approved : verdict.note === 'rejected' ? copy.refused : ''
  const subject = [...wantedBy(call), ...refsOf(result)].join(', ')
  const facts = [copy.toolLine + (toolName || 'unknown'), subject, copy[VERDICTS[verdict.category]], approval]
  const said = [refusal, tells && projectToolResult(result, { budgetBytes: RECORDED_RESULT_BYTES })]
  return [facts.filter(Boolean).join(' · '), ...said, correctionNote].filter(Boolean).join('\n')
}
