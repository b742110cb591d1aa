/*
 * Sums up a prose check of a chapter by category. The result brings a total for each category and
 * a list of hits; hits with the same excerpt are merged into one fact with a count, and what the
 * total has beyond the listed hits is given as more. Without a title, or after a failure, the
 * generic renderer takes over.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { lintCategoryLabelKey, useTranslation } from '../../../shell/index.ts'
import { Titled } from '../documents/titled.tsx'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { StoryFactList } from './story-facts.tsx'

/** What the assistant has found when it checked the prose of a chapter: the words that the editor marks there. */
export function ProseHintsRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { title, total, totals, hits } = parsedRecord(item.resultPreview)
  if (hasFailed(item) || !textOf(title)) return <GenericToolRenderer item={item} />
  // The totals decide which groups there are. With a total of 5 and three hits "a", "a" and "b",
  // the group shows "a" with ×2, then "b", and 2 more.
  const groups = Object.entries((totals ?? {}) as Record<string, number>).flatMap(([category, count]) => {
    const labelKey = lintCategoryLabelKey(category)
    const shown = recordsOf(hits).filter((hit) => hit.category === category)
    const words = new Set(shown.flatMap(({ excerpt }) => textOf(excerpt) ?? []))
    const facts = Array.from(words, (excerpt) => {
      const times = shown.filter((hit) => hit.excerpt === excerpt).length
      return { words: [excerpt], notes: [times > 1 && `×${times}`] }
    })
    // A category without a label is left out here, though the total in the header still includes
    // what the result counted. Subtract the hits, not the facts, or merged repeats would be
    // counted as more.
    return labelKey ? { labelKey, facts, more: count - shown.length } : []
  })
  return (
    <ToolDisclosure
      item={item}
      label={
        <Titled textKey="ai.assistant.story.checked" document={{ kind: undefined, title: textOf(title) }} />
      }
      trailing={
        <span className="shrink-0">{t('ai.assistant.document.results', { count: Number(total) || 0 })}</span>
      }
    >
      {groups.length > 0 && <StoryFactList groups={groups} />}
    </ToolDisclosure>
  )
}
