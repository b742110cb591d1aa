/*
 * Shows one earlier write as a row that opens onto its passages. The call is reduced to one
 * outcome, `changed`, `refused` or `failed`, or to none while it is undecided, and that outcome
 * picks the label, the sign, the trailing part and the note together. Passages that carry a
 * `before` are drawn as a diff, the others as plain text, each with its own refusal below. What
 * the caller passes as children comes last, under the passages.
 */
import { Check, CircleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { ProseDiff, quillVane, StatusMessage, useRead, useTranslation } from '../../../shell/index.ts'
import { refusalWords } from '../author-words.ts'
import { Titled } from '../documents/titled.tsx'
import { writeTextsOf } from '../documents/write-texts.ts'
import { WhatWasWritten } from '../documents/write-tool.tsx'
import { toolFailureKey } from '../failures.ts'
import { useNovelLanguage } from '../novel-language.tsx'
import { draftKeyOf, hasFailed } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import type { EarlierText } from './texts.ts'

const SIGNS = {
  changed: { icon: Check, color: 'success' },
  refused: { icon: X, color: 'secondary' },
  failed: { icon: CircleAlert, color: 'error' },
} as const
/**
 * Has the same keys as the labels for edits, so `outcome ?? 'change'` can look up either set;
 * `change` is the wording while there is no outcome.
 */
const DELETED = {
  change: 'ai.assistant.change.delete',
  changed: 'ai.assistant.change.deleted',
  refused: 'ai.assistant.change.notDeleted',
  failed: 'ai.assistant.change.notDeleted',
} as const

interface WrittenTextProps {
  item: ToolItem
  text: EarlierText
  /** What can be done with it now. */
  children?: ReactNode
}

/** What was written then. The text as it is now would show as deleted whatever its author has written since. */
export function WrittenText({ item, text, children }: WrittenTextProps) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  const { kind, chapterId, isDeleted, passages } = text
  const [first] = passages
  // The read is off without a `chapterId`, which is what makes `chapterId!` hold. Until a title
  // arrives, or if it is empty, the one in `text` is shown.
  const { value: chapter } = useRead(
    `earlier-chapter:${chapterId}`,
    () => quillVane.getChapter({ id: chapterId! }),
    { isEnabled: chapterId !== undefined },
  )
  // Each passage says why it was refused.
  const isRefused = passages.length > 0 && passages.every(({ refusal }) => refusal)
  // Only when every passage was refused does this override the call's own state: with one of two
  // refused, `outcomeOf` decides. Such a row opens by itself and leaves out the general failure
  // note, since the reasons stand at the passages.
  const outcome = isRefused ? 'failed' : outcomeOf(item)
  const draftKey = draftKeyOf(item)
  const labels = isDeleted ? DELETED : writeTextsOf('edit_document')
  return (
    <ToolDisclosure
      item={item}
      hasFailed={false}
      label={
        <Titled
          textKey={labels[outcome ?? 'change']}
          document={{ ...text, title: chapter?.title || text.title }}
        />
      }
      sign={outcome && SIGNS[outcome]}
      hasStage={!outcome}
      trailing={
        outcome === 'changed' && kind === 'chapter' ? (
          <WhatWasWritten item={item} written={first && !first.before ? first.after : undefined} />
        ) : (
          !outcome && draftKey && t(draftKey)
        )
      }
      note={outcome === 'failed' ? !isRefused && t(toolFailureKey(item)) : refusalWords(t, item)}
      defaultOpen={isRefused}
    >
      {passages.length > 0 && (
        <div
          // It scrolls with the arrow keys.
          tabIndex={0}
          role="group"
          aria-label={t('ai.assistant.document.writing')}
          className="mt-2 flex max-h-[min(48vh,420px)] flex-col gap-3 overflow-y-auto ps-5"
        >
          {passages.map(({ section, before, after, refusal }, index) => (
            <div key={index} lang={lang} className="flex flex-col gap-1">
              {section && (
                <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
                  {t(`ai.pitchBrief.${section}`)}
                </p>
              )}
              {before ? (
                <ProseDiff before={before} after={after} contextOnly={false} lang={lang} />
              ) : (
                <p className="manuscript wrap-anywhere whitespace-pre-wrap">{after}</p>
              )}
              {refusal && <StatusMessage tone="warning">{t(refusal)}</StatusMessage>}
            </div>
          ))}
        </div>
      )}
      {children && <div className="mt-2 ps-5">{children}</div>}
    </ToolDisclosure>
  )
}

/**
 * The order matters: an author's no is tested before failure, so a declined call reads as
 * `refused` even if it also counts as failed. A completed call that still has a draft key gets no
 * outcome, and the row shows the draft's words in place of a sign.
 */
function outcomeOf(item: ToolItem): keyof typeof SIGNS | undefined {
  const { state, interaction } = item
  if (interaction?.kind === 'approval' && interaction.approved === false) return 'refused'
  if (hasFailed(item)) return 'failed'
  return state === 'completed' && !draftKeyOf(item) ? 'changed' : undefined
}
