/*
 * Renders a memory's provenance as a collapsible line: who it comes from, a mark if the source has
 * changed or is gone, and inside it an explanation and the quoted evidence. Actor and state are
 * reduced step by step to a source text, an optional mark, a list of quotes and a detail key. An
 * unknown actor overrides the rest and gets neither mark nor quotes.
 */
import type { MemoryProvenance } from '../../../../shared/story/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'

/**
 * The satisfies clause makes the compiler ask for a label as soon as a new evidence kind is added.
 */
const REFERENCE_LABELS = {
  user_message: 'settings.aiMemory.source.userMessage',
  ask_answer: 'settings.aiMemory.source.askAnswer',
  project_asset: 'settings.aiMemory.source.projectAsset',
} as const satisfies Record<MemoryProvenance['evidence'][number]['kind'], MessageKey>

/** Whose words a memory rests on, and behind that the words themselves. */
export function MemorySource({ provenance: { actor, state, evidence } }: { provenance: MemoryProvenance }) {
  const { t } = useTranslation()
  const isUnknown = actor === 'unknown'
  // A single project asset among the evidence is enough to choose the project wording, but only
  // when the actor is neither unknown nor the author.
  const fromAsset = evidence.some(({ kind }) => kind === 'project_asset')
  const source = isUnknown
    ? t('settings.aiMemory.source.unknown')
    : actor === 'author'
      ? t('settings.aiMemory.source.manual')
      : t(fromAsset ? 'settings.aiMemory.source.projectEvidence' : 'settings.aiMemory.source.authorEvidence')
  const marks = {
    changed: t('settings.aiMemory.source.changed'),
    unavailable: t('settings.aiMemory.source.unavailable'),
  }
  // False when there is nothing to mark, and the filter in the summary then drops it, so no stray
  // separator is left at the end.
  const mark = !isUnknown && state !== 'available' && marks[state]
  // Quotes appear only for the assistant's memories. A changed source keeps them; an unavailable
  // one hides them even if evidence is still passed.
  const quotes = !isUnknown && actor === 'assistant' && state !== 'unavailable' ? evidence : []
  return (
    <details className="text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)">
      <summary className="cursor-default">
        {[t('settings.aiMemory.source.label'), source, mark].filter(Boolean).join(' · ')}
      </summary>
      <p className="pt-1">
        {t(isUnknown ? 'settings.aiMemory.source.unknownDetail' : detailOf(actor, state))}
      </p>
      {quotes.map(({ kind, referenceId, quote }) => (
        <blockquote key={`${kind} ${referenceId} ${quote}`} className="pt-1">
          {t(REFERENCE_LABELS[kind])}
          <span className="block wrap-anywhere whitespace-pre-wrap text-(--color-text-primary) select-text">
            {quote}
          </span>
        </blockquote>
      ))}
    </details>
  )
}

/**
 * State is tested before actor, so a changed or unavailable source is explained in the same way
 * whoever wrote the memory. Unknown actors are handled by the caller.
 */
function detailOf(actor: MemoryProvenance['actor'], state: MemoryProvenance['state']): MessageKey {
  if (state === 'unavailable') return 'settings.aiMemory.source.unavailableDetail'
  if (state === 'changed') return 'settings.aiMemory.source.changedDetail'
  return actor === 'author'
    ? 'settings.aiMemory.source.manualDetail'
    : 'settings.aiMemory.source.evidenceDetail'
}
