/*
 * Shows the state of the story at the start of a chapter: promises that are due, how things stand,
 * what people believe, events, and active plotlines. One parsed result feeds all five groups, and
 * the people in it are used twice, for their claims and to tell who knows of an event.
 * StoryFactList leaves out empty groups and adds up nothing itself, so the numbers of what was not
 * shown are handed to it.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { useTranslation } from '../../../shell/index.ts'
import { Titled } from '../documents/titled.tsx'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { type StoryFact, StoryFactList } from './story-facts.tsx'
import { useStoryWords } from './story-words.ts'

/** What the assistant has read of how a chapter begins. */
export function SceneStateRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const words = useStoryWords()
  const scene = parsedRecord(item.resultPreview)
  const target = scene.target as { title?: unknown; orderIndex?: unknown } | undefined
  // The target is the chapter that the label names, so without it there is no card to draw. The
  // hooks above must run before this return.
  if (hasFailed(item) || !target) return <GenericToolRenderer item={item} />

  // Read once for three uses: the list of beliefs, the sum of claims that were left out, and
  // whoKnows, which finds the awareness of each person by eventRef.
  const people = recordsOf(scene.characterKnowledge)
  /** Who of the scene knows of an event, or is known not to. */
  const whoKnows = (eventRef: unknown) =>
    people.flatMap(({ name, eventAwareness }) =>
      recordsOf(eventAwareness)
        .filter((known) => known.eventRef === eventRef)
        .map(({ awareness }) => `${textOf(name)}: ${words.awareness(awareness)}`),
    )
  // Flattens a list of owners with records inside into one list of facts. For an owner "Mara"
  // whose states hold facet "mood" and value "angry", it gives one fact with the words "Mara",
  // "mood", "angry". An owner without records adds nothing.
  const ofEach = (list: unknown, member: string, toFact: (record: Record<string, unknown>) => StoryFact) =>
    recordsOf(list).flatMap((one) =>
      recordsOf(one[member]).map((record) => {
        const fact = toFact(record)
        // The words must come after the spread, or those without the owner's name would win; the
        // notes pass through as they are.
        return { ...fact, words: [one.name, ...fact.words] }
      }),
    )
  const promises = recordsOf(scene.duePromises)
  // The claims left out are summed over all people: 2, none given and 3 make 5. A promise gets its
  // due note only if its order is a number, so an order of 0 still counts.
  return (
    <ToolDisclosure
      item={item}
      label={
        <Titled
          textKey="ai.assistant.story.scene"
          document={{ kind: 'chapter', title: textOf(target.title) }}
        />
      }
      trailing={<span className="shrink-0">{words.chapter(target.orderIndex)}</span>}
    >
      <StoryFactList
        groups={[
          {
            labelKey: 'ai.assistant.story.promises',
            facts: promises.map(({ plotlineName, description, dueChapterOrderIndex: order }) => ({
              words: [plotlineName, description],
              notes: [typeof order === 'number' && t('ai.assistant.story.due', { order })],
            })),
            more: scene.moreDuePromises,
          },
          {
            labelKey: 'ai.assistant.story.states',
            facts: ofEach(scene.entryStates, 'states', ({ facet, value, sourceChapterOrderIndex }) => ({
              words: [facet, value],
              notes: [words.chapter(sourceChapterOrderIndex)],
            })),
          },
          {
            labelKey: 'ai.assistant.story.beliefs',
            facts: ofEach(people, 'claims', ({ claimText, stance, sourceChapterOrderIndex }) => ({
              words: [claimText],
              notes: [words.stance(stance), words.chapter(sourceChapterOrderIndex)],
            })),
            more: people.reduce((sum, { moreClaims }) => sum + (Number(moreClaims) || 0), 0),
          },
          {
            labelKey: 'ai.assistant.story.events',
            facts: recordsOf(scene.eventHints).map(({ eventRef, name, sourceChapter }) => ({
              words: [name],
              notes: [
                words.chapter((sourceChapter as { orderIndex?: unknown } | undefined)?.orderIndex),
                ...whoKnows(eventRef),
              ],
            })),
          },
          {
            labelKey: 'ai.assistant.story.plotlines',
            facts: recordsOf(scene.activePlotlines).map(({ name, currentState }) => ({
              words: [name, currentState],
            })),
            more: scene.moreActivePlotlines,
          },
        ]}
      />
    </ToolDisclosure>
  )
}
