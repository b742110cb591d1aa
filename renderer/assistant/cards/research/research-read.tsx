/*
 * Draws the row for a call that read or listed research material. The label comes from the
 * arguments and the result, a range appears if part of a text was read, and listed items become
 * links inside the disclosure. Failed calls are handed to the generic renderer instead.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { useTranslation } from '../../../shell/index.ts'
import { ArtifactLink } from '../artifact-link.tsx'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { ReadRange } from '../read-range.tsx'
import { toolLabelKey } from '../registry.ts'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'

/**
 * Books, reports and templates that the assistant has read or looked through. Of a book the row knows the place, not the
 * words.
 */
export function ResearchRenderer({ item }: { item: ToolItem }) {
  // Stays above the early return, since hooks must run in the same order on each render.
  const { t } = useTranslation()
  if (hasFailed(item)) return <GenericToolRenderer item={item} />
  const { name, query } = parsedRecord(item.argsText)
  const result = parsedRecord(item.resultPreview)
  const { number, offset, end, totalChars } = result
  // Parts that are missing come out as undefined or false and are filtered before joining, so no
  // stray separators appear.
  const label = [
    t(toolLabelKey(item.toolName)),
    textOf(name) ?? textOf(query),
    typeof number === 'number' && t('ai.assistant.research.chapter', { number }),
  ]
  // From 0 to 6,000 of 18,000 is a part and gets a range; from 0 to 18,000 of 18,000 is the whole
  // and gets none.
  const isPart =
    typeof end === 'number' && typeof totalChars === 'number' && (offset !== 0 || end < totalChars)
  // Empty unless the result has a list of items, so plain reads show no list.
  const found = recordsOf(result.items)
  return (
    <ToolDisclosure
      item={item}
      label={label.filter(Boolean).join(' · ')}
      trailing={isPart && <ReadRange from={offset} to={end} total={totalChars} />}
    >
      {found.length > 0 && (
        <ul className="mt-2 flex flex-col gap-2 ps-5">
          {found.map((report, index) => (
            <li key={index}>
              <ArtifactLink artifact={artifactOf(report)}>{textOf(report.title)}</ArtifactLink>
              <p className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
                {[textOf(report.bookTitle), textOf(report.author)].filter(Boolean).join(' · ')}
              </p>
            </li>
          ))}
          {result.hasMore === true && (
            <li className="text-(--color-text-secondary)">{t('ai.assistant.read.moreAvailable')}</li>
          )}
        </ul>
      )}
    </ToolDisclosure>
  )
}

/**
 * A report id wins over a template id. With neither there is no artifact to point to, and the
 * result is undefined.
 */
function artifactOf({ reportId, templateId, title }: Record<string, unknown>) {
  const id = textOf(reportId) ?? textOf(templateId)
  const kind = textOf(reportId) === undefined ? 'template' : 'report'
  return id === undefined ? undefined : { kind, id, title: textOf(title) }
}
