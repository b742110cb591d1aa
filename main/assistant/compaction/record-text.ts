import { assistantRuntimeCopy, fillCopy } from '../../prompts/index.ts'
import type { NarrativeLanguage } from '../../runtime/index.ts'
import { type NeutralToolCall, projectToolResult, type TranscriptItem } from '../record/index.ts'
import { RECORDED_RESULT_BYTES } from './limits.ts'

const VERDICTS = {
  succeeded: 'succeeded',
  committed: 'committed',
  not_started: 'notStarted',
  failed_before_commit: 'failedBeforeCommit',
  unknown: 'unknown',
  open: 'open',
} as const

/** An item as the summariser reads it. Numbers count backwards: the latest one is 1. */
export function recordEntry(item: TranscriptItem, number: number, language: NarrativeLanguage): string {
  const copy = assistantRuntimeCopy[language]
  const entry = (head: string, ...lines: readonly string[]) =>
    [fillCopy(head, { number }), ...lines.filter((line) => line.trim())].join('\n')
  switch (item.kind) {
    case 'summary':
      return entry(copy.summaryEntry, item.text)
    case 'turn_marker':
      return item.isContinued ? '' : `(${copy.markers[item.terminalKind]})`
    case 'tool_step':
      return entry(
        copy.assistantEntry,
        item.assistantText,
        ...item.calls.map((call) => toolLine(call, language)),
      )
    case 'text': {
      const pictures = (item.images ?? []).map(({ name }) => fillCopy(copy.pictureLeftOut, { name }))
      const author = item.origin === 'reference' ? copy.helperEntry : copy.authorEntry
      return entry(item.role === 'user' ? author : copy.assistantEntry, item.text, ...pictures)
    }
  }
}

function toolLine(call: NeutralToolCall, language: NarrativeLanguage): string {
  const copy = assistantRuntimeCopy[language]
  const { toolName, verdict, wasApproved, refusal, hasResult, result, correctionNote } = call
  const approval = wasApproved ? copy.approved : verdict.note === 'rejected' ? copy.refused : ''
  const facts = [copy.toolLine + (toolName || 'unknown'), copy[VERDICTS[verdict.category]], approval]
  const said = [refusal, hasResult && projectToolResult(result, { budgetBytes: RECORDED_RESULT_BYTES })]
  return [facts.filter(Boolean).join(' · '), ...said, correctionNote].filter(Boolean).join('\n')
}
