/*
 * Draws a web search with its query in the label and, once it is completed, the number of hits,
 * the provider and the hits themselves. A failure is settled first, then a completed answer whose
 * results are no list, which goes to the generic card. So the words for an empty search are kept
 * for a list that really has no hits.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { cutText } from '../../../../shared/text/index.ts'
import { useTranslation } from '../../../shell/index.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { toolLabelKey } from '../registry.ts'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { hostOf, safeSource, SourceLink } from './source-link.tsx'

/**
 * Limits the rows but not the count: of 14 hits the row says 14 and the list shows 10.
 */
const MAX_ROWS = 10
const QUERY_CHARS = 60
const SNIPPET_CHARS = 200
/**
 * A provider that is not listed finds no name here and drops out of the facts, which leaves the
 * count alone.
 */
const PROVIDERS: Readonly<Record<string, string>> = { 'exa-mcp': 'Exa', 'duckduckgo-html': 'DuckDuckGo' }

/** What was searched for on the web, and what was found. */
export function WebSearchToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { results, provider } = parsedRecord(item.resultPreview)
  // The count, the hits and the empty message all wait for this, or a running search would claim
  // that nothing was found.
  const isDone = item.state === 'completed'
  const query = textOf(parsedRecord(item.argsText).query)
  const label = [t(toolLabelKey(item.toolName)), query && cutText(query, QUERY_CHARS)]
    .filter(Boolean)
    .join(' · ')
  if (hasFailed(item)) return <ToolDisclosure item={item} label={label} hasFailed />
  if (isDone && !Array.isArray(results)) return <GenericToolRenderer item={item} label={label} />
  const hits = recordsOf(results)
  const facts = [t('ai.assistant.document.results', { count: hits.length }), PROVIDERS[String(provider)]]
  return (
    <ToolDisclosure
      item={item}
      label={label}
      trailing={isDone && <span className="shrink-0">{facts.filter(Boolean).join(' · ')}</span>}
    >
      {isDone &&
        (hits.length > 0 ? (
          <ul className="mt-2 flex flex-col gap-2 ps-5">
            {hits.slice(0, MAX_ROWS).map((hit, index) => (
              <SearchHitRow key={index} hit={hit} />
            ))}
          </ul>
        ) : (
          <p className="mt-2 ps-5 text-(--color-text-secondary)">{t('ai.assistant.tool.empty')}</p>
        ))}
    </ToolDisclosure>
  )
}

function SearchHitRow({ hit }: { hit: Record<string, unknown> }) {
  // An address that is not http or https comes back undefined, so such a hit keeps its title but
  // has no link.
  const [title, snippet, url] = [textOf(hit.title), textOf(hit.snippet), safeSource(hit.url)]
  // A hit with nothing to show takes no row, though it is still in the count: four results of
  // which one is {} say 4 and show three.
  if (!title && !snippet && !url) return null
  return (
    <li>
      {title && <p className="font-medium">{url ? <SourceLink url={url}>{title}</SourceLink> : title}</p>}
      {snippet && <p className="whitespace-pre-wrap">{cutText(snippet, SNIPPET_CHARS)}</p>}
      {url && (
        <p className="truncate text-(length:--text-supporting-size) text-(--color-text-secondary)">
          <SourceLink url={url}>{hostOf(url) || url}</SourceLink>
        </p>
      )}
    </li>
  )
}
