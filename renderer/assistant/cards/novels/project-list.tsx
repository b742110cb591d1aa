/*
 * Lists the novels that a search returned, with the query above them and a count at the end of the
 * row. The result preview supplies the novels and the arguments the query, so the query can show
 * while the call is still running. Failed calls, and completed ones without a list, go to the
 * generic card.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { genreOptions, useTranslation } from '../../../shell/index.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'

/** The novels that the assistant has looked through. */
export function ProjectListToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { items, hasMore } = parsedRecord(item.resultPreview)
  const isDone = item.state === 'completed'
  // A missing list is a fault only once the call is done; before that it just means no result yet.
  if (hasFailed(item) || (isDone && !Array.isArray(items))) return <GenericToolRenderer item={item} />
  const novels = recordsOf(items)
  const query = textOf(parsedRecord(item.argsText).query)
  // The list is rendered for a query or a finished call, so a running call without a query has no
  // body. The empty notice also waits for completion, or it would show during the search.
  return (
    <ToolDisclosure
      item={item}
      trailing={
        isDone && (
          <span className="shrink-0">{t('ai.assistant.project.count', { count: novels.length })}</span>
        )
      }
    >
      {(query ?? isDone) && (
        <ul className="mt-2 flex flex-col gap-2 ps-5">
          {query && (
            <li className="text-(--color-text-secondary)">{t('ai.assistant.project.query', { query })}</li>
          )}
          {novels.map((novel) => (
            <li key={String(novel.id)}>
              <p className="manuscript">{textOf(novel.title)}</p>
              <p className="text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
                {factsOf(novel).join(' · ')}
              </p>
              <p className="manuscript line-clamp-2">{textOf(novel.description)}</p>
            </li>
          ))}
          {isDone && novels.length === 0 && <li>{t('ai.assistant.tool.empty')}</li>}
          {hasMore === true && (
            <li className="text-(--color-text-secondary)">{t('ai.assistant.read.moreAvailable')}</li>
          )}
        </ul>
      )}
    </ToolDisclosure>
  )

  // An unknown genre is shown as it was given. Counts are tested by type, not truth, so a novel
  // with 0 words still says so; facts that are missing become empty strings and are filtered out,
  // which leaves no stray separators.
  function factsOf({ genre, totalWordCount, chapterCount, status }: Record<string, unknown>): string[] {
    const labelKey = genreOptions.find(({ value }) => value === genre)?.labelKey
    return [
      labelKey ? t(labelKey) : (textOf(genre) ?? ''),
      typeof totalWordCount === 'number' ? t('ai.assistant.words', { count: totalWordCount }) : '',
      typeof chapterCount === 'number' ? t('ai.assistant.chapters', { count: chapterCount }) : '',
      status === 'finished' ? t('ai.assistant.project.finished') : '',
    ].filter(Boolean)
  }
}
