import type { MemoryProvenance } from '../../../../shared/story/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'

const REFERENCE_LABELS = {
  user_message: 'settings.aiMemory.source.userMessage',
  ask_answer: 'settings.aiMemory.source.askAnswer',
  project_asset: 'settings.aiMemory.source.projectAsset',
} as const satisfies Record<MemoryProvenance['evidence'][number]['kind'], MessageKey>

/** Whose words a memory rests on, and behind that the words themselves. */
export function MemorySource({ provenance: { actor, state, evidence } }: { provenance: MemoryProvenance }) {
  const { t } = useTranslation()
  const isUnknown = actor === 'unknown'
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
  const mark = !isUnknown && (state === 'changed' || state === 'unavailable') && marks[state]
  const quotes = !isUnknown && actor === 'assistant' && state !== 'unavailable' ? evidence : []
  const label = [source, mark].filter(Boolean).join(' · ')
  const line = 'text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)'
  if (quotes.length === 0) return <p className={line}>{label}</p>
  return (
    <details className={line}>
      <summary className="cursor-default">{label}</summary>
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
