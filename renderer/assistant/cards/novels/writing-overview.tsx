/*
 * Shows the author's writing figures from a result preview: the total words in the row, and a
 * table of the known metrics below. The total decides whether there is anything to show, while the
 * other figures are optional and are skipped one by one.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'

/**
 * Each name is a field of the result, and the order here is the order on screen.
 */
const METRICS: readonly [name: string, labelKey: MessageKey][] = [
  ['totalWordCount', 'ai.assistant.overview.words'],
  ['newWordsThisWeek', 'ai.assistant.overview.week'],
  ['activeNovelsCount', 'ai.assistant.overview.projects'],
  ['consecutiveWritingDays', 'ai.assistant.overview.streak'],
]

/** How much the author has written, as the assistant has looked it up. */
export function WritingOverviewToolRenderer({ item }: { item: ToolItem }) {
  const { t, lang } = useTranslation()
  const result = parsedRecord(item.resultPreview)
  const total = result.totalWordCount
  // A running call may lack the total and gets a bare row; a completed one without it falls back
  // to the generic card. A total of 0 is a number and is shown.
  if (hasFailed(item) || (item.state === 'completed' && typeof total !== 'number'))
    return <GenericToolRenderer item={item} />
  return (
    <ToolDisclosure
      item={item}
      trailing={
        typeof total === 'number' && (
          <span className="shrink-0">{t('ai.assistant.words', { count: total })}</span>
        )
      }
    >
      {typeof total === 'number' && (
        <dl className="mt-2 grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 ps-5">
          {METRICS.filter(([name]) => typeof result[name] === 'number').map(([name, labelKey]) => (
            <div key={name} className="contents">
              <dt className="text-(--color-text-secondary)">{t(labelKey)}</dt>
              <dd className="tabular-nums">{(result[name] as number).toLocaleString(lang)}</dd>
            </div>
          ))}
        </dl>
      )}
    </ToolDisclosure>
  )
}
