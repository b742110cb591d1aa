/*
 * Renders a document search as a disclosure whose label comes from the call's arguments and whose
 * rows come from its result. A failed call goes to the generic renderer before the result is
 * parsed. The heading counts all matches, while the list stops at a fixed number of rows and ends
 * with a note when there are more. With nothing found there is no list, and so no note either.
 */
import type { ToolArtifactRef } from '../../../../shared/assistant/index.ts'
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../../shared/json.ts'
import { useTranslation } from '../../../shell/index.ts'
import { ArtifactLink } from '../artifact-link.tsx'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { useToldApart } from '../told-apart.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { documentKindKey } from './called-document.ts'

const MAX_ROWS = 12

/** The texts that the assistant has found. */
export function DocumentSearchRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const toldApart = useToldApart()
  const query = textOf(parsedRecord(item.argsText).query)
  const label = query && t('ai.assistant.document.search', { query })
  // Stays below the hooks above: an item can turn into a failed one between renders, and React
  // needs the same hooks each time.
  if (hasFailed(item)) return <GenericToolRenderer item={item} label={label} />
  const result = parsedRecord(item.resultPreview)
  const found = recordsOf(result.items)
  // True when rows are cut off here or when the search itself held some back: 15 found show 12 and
  // the note, 5 found show it only if the result says so.
  const hasMore = found.length > MAX_ROWS || result.hasMore === true
  // Without a reported total this counts what arrived, not the rows shown: 15 found read as 15,
  // though 12 are listed.
  const count = typeof result.totalMatches === 'number' ? result.totalMatches : found.length
  return (
    <ToolDisclosure
      item={item}
      label={label}
      trailing={
        item.state === 'completed' && (
          <span className="shrink-0">{t('ai.assistant.document.results', { count })}</span>
        )
      }
    >
      {found.length > 0 && (
        <ul className="mt-2 flex flex-col gap-2 ps-5">
          {found.slice(0, MAX_ROWS).map(({ path, title, kind, read, hits, artifact }) => {
            const facts = [t(documentKindKey(kind)), toldApart(read)].filter(Boolean)
            return (
              <li key={String(path)}>
                <ArtifactLink
                  artifact={isRecord(artifact) ? (artifact as unknown as ToolArtifactRef) : undefined}
                >
                  <span className="manuscript">{textOf(title) ?? t(documentKindKey(kind))}</span>
                </ArtifactLink>
                <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
                  {facts.join(' · ')}
                </p>
                {recordsOf(hits).map(({ offset, excerpt }) => (
                  <p key={String(offset)} className="manuscript line-clamp-2">
                    {textOf(excerpt)}
                  </p>
                ))}
              </li>
            )
          })}
          {hasMore && (
            <li className="text-(--color-text-secondary)">{t('ai.assistant.read.moreAvailable')}</li>
          )}
        </ul>
      )}
    </ToolDisclosure>
  )
}
