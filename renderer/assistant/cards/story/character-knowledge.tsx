/*
 * Shows what one character believes and which events they know of, as read from the result of a
 * lookup. The entries come in one mixed list, which is split by kind into two groups for
 * StoryFactList, with useStoryWords putting stances, awareness and chapters into words. A failed
 * call, or a result that names no character, goes to the generic renderer.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { useTranslation } from '../../../shell/index.ts'
import { Titled } from '../documents/titled.tsx'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { StoryFactList } from './story-facts.tsx'
import { useStoryWords } from './story-words.ts'

/** What the assistant has looked up of one character's mind. */
export function CharacterKnowledgeRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const words = useStoryWords()
  const { character, items, total, nextCursor, targetChapterOrderIndex } = parsedRecord(item.resultPreview)
  const name = textOf((character as { name?: unknown } | undefined)?.name)
  // Has to stay below the hooks, which must run in the same order on every render.
  if (hasFailed(item) || !name) return <GenericToolRenderer item={item} />
  // A claim is noted with its stance, an event with its awareness, and both with the chapter they
  // come from. Entries of another kind end up in neither group.
  const known = (kind: string) =>
    recordsOf(items)
      .filter((entry) => entry.kind === kind)
      .map(({ text, stance, awareness, sourceChapterOrderIndex }) => ({
        words: [text],
        notes: [
          kind === 'claim' ? words.stance(stance) : words.awareness(awareness),
          words.chapter(sourceChapterOrderIndex),
        ],
      }))
  // The count is the total that the result states, not the length of the lists, so it may be
  // higher while a cursor points to more. A missing total reads as 0.
  return (
    <ToolDisclosure
      item={item}
      label={<Titled textKey="ai.assistant.story.knows" document={{ kind: undefined, title: name }} />}
      trailing={
        <>
          <span className="shrink-0">{words.chapter(targetChapterOrderIndex)}</span>
          <span className="shrink-0">
            {t('ai.assistant.document.results', { count: Number(total) || 0 })}
          </span>
        </>
      }
    >
      <StoryFactList
        groups={[
          { labelKey: 'ai.assistant.story.beliefs', facts: known('claim') },
          { labelKey: 'ai.assistant.story.events', facts: known('event_awareness') },
        ]}
      />
      {textOf(nextCursor) && (
        <p className="mt-2 ps-5 text-(--color-text-secondary)">{t('ai.assistant.read.moreAvailable')}</p>
      )}
    </ToolDisclosure>
  )
}
