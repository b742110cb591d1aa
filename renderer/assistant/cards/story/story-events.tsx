/*
 * Lists the events that a search in the story record has found, each with its chapter and the
 * characters who know of it. The query comes from the arguments of the call and the events from
 * its result. Until the call is completed, or when it has failed, the generic renderer stands in.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { useTranslation } from '../../../shell/index.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { StoryFactList } from './story-facts.tsx'
import { useStoryWords } from './story-words.ts'

/** The events that the assistant has looked up. */
export function StoryEventsRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const words = useStoryWords()
  // The events may stand under either name; items goes first, and events is read only where items
  // is null or absent.
  const { items, events, hasMore } = parsedRecord(item.resultPreview)
  if (hasFailed(item) || item.state !== 'completed') return <GenericToolRenderer item={item} />
  const query = textOf(parsedRecord(item.argsText).query)
  // Each character in awareCharacters becomes a note of their own with the word for "aware", as
  // the list itself says that they know. The label is left undefined without a query.
  return (
    <ToolDisclosure item={item} label={query && t('ai.assistant.document.search', { query })}>
      <StoryFactList
        groups={[
          {
            labelKey: 'ai.assistant.story.events',
            facts: recordsOf(items ?? events).map(({ name, summary, sourceChapter, awareCharacters }) => ({
              words: [name, summary],
              notes: [
                words.chapter((sourceChapter as { orderIndex?: unknown } | undefined)?.orderIndex),
                ...recordsOf(awareCharacters).map(
                  (who) => `${textOf(who.name)}: ${words.awareness('aware')}`,
                ),
              ],
            })),
          },
        ]}
      />
      {hasMore === true && (
        <p className="mt-2 ps-5 text-(--color-text-secondary)">{t('ai.assistant.read.moreAvailable')}</p>
      )}
    </ToolDisclosure>
  )
}
