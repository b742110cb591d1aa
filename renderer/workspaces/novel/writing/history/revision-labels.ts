/*
 * Gives a revision the two texts that stand in its row: a message key chosen by its source, and
 * its time written for a language.
 */
import type { ChapterRevision } from '../../../../../shared/novel/index.ts'
import type { Language, MessageKey } from '../../../../shell/index.ts'

/** What was about to happen when a copy was taken. */
const LABELS: Partial<Record<string, MessageKey>> = {
  sample: 'product.sample.initialVersion',
  agent_run: 'editor.sidePanel.beforeAssistant',
  agent_write: 'editor.sidePanel.duringAssistant',
  cut: 'editor.sidePanel.beforeCut',
  inline_continuation: 'editor.sidePanel.beforeAiContinue',
  multi_chapter_continuation: 'editor.sidePanel.beforeMultiChapterContinuation',
}

/**
 * A source without an entry in the table gets the label for a restore: `cut` gives `beforeCut`,
 * while `manual` falls through to `beforeRestore`.
 */
export const revisionLabel = ({ source }: ChapterRevision): MessageKey =>
  LABELS[source] ?? 'editor.sidePanel.beforeRestore'

/**
 * `h23` counts the hours from 00 to 23, so five past midnight reads 00:05 in each language.
 */
export const formatRevisionTime = ({ createdAt }: ChapterRevision, language: Language): string =>
  new Intl.DateTimeFormat(language, {
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  }).format(createdAt)
