import { useTranslation } from '../../shell/index.ts'
import { Disclosure } from './disclosure.tsx'

/** Of what stands above it the assistant knows a summary. */
export function SummaryDivider({ summary }: { summary: string }) {
  const { t } = useTranslation()
  return (
    <div className="mt-2 mb-3 border-t border-(--color-border) pt-2">
      <Disclosure label={t('ai.assistant.compactedMarker')}>
        <div
          // It scrolls with the arrow keys.
          tabIndex={0}
          role="group"
          aria-label={t('ai.assistant.compactedMarker')}
          className="mt-2 max-h-[40vh] overflow-y-auto ps-5 wrap-anywhere whitespace-pre-wrap select-text"
        >
          {summary}
        </div>
      </Disclosure>
    </div>
  )
}
