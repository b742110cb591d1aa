/*
 * Recognises the settlement of a chapter by its `ledgerChanges` record and gives undefined for
 * anything else, on which `useFacts` goes on to other shapes. The groups follow the order of
 * `KINDS`, then come the unlinked events and the assets that appear. Groups without facts stay in
 * the list.
 */
import { isRecord } from '../../../../shared/json.ts'
import type { MessageKey, Translate } from '../../../shell/index.ts'
import { countOf, recordsOf, textOf } from '../result.ts'
import type { StoryFact, StoryFacts } from '../story/story-facts.tsx'

/**
 * The first of each pair serves twice: as the key of the amount in `ledgerChanges` and as the
 * `kind` of a single change.
 */
const KINDS: readonly [kind: string, labelKey: MessageKey][] = [
  ['event', 'ai.assistant.story.events'],
  ['relation', 'ai.assistant.artifact.relationsTitle'],
  ['knowledge_transition', 'ai.assistant.story.beliefs'],
  ['state_transition', 'ai.assistant.story.states'],
  ['plotline_entry', 'ai.assistant.story.plotlines'],
]

/** What an earlier settlement of a chapter wrote into the story record: how much of each kind, and some of it in words. */
export function settledFacts(t: Translate, result: unknown) {
  if (!isRecord(result) || !isRecord(result.ledgerChanges)) return undefined
  const { ledgerChanges: counts, unlinkedEvents, assetsLinked } = result
  const changes = recordsOf(result.changes)
  const groups = KINDS.map(([kind, labelKey]): StoryFacts => {
    const facts = changes.flatMap((change): StoryFact[] =>
      change.kind === kind && textOf(change.summary)
        ? [
            {
              words: [change.summary],
              notes: [
                change.stale === true && t('ai.assistant.earlier.stale'),
                change.superseded === true && t('ai.assistant.earlier.superseded'),
              ],
            },
          ]
        : [],
    )
    const count = countOf(counts[kind])
    // An amount without any summaries is told as a bare number. Otherwise the rest goes into
    // `more`: 5 counted with 2 summaries leave 3.
    if (facts.length === 0 && count > 0) return { labelKey, facts: [{ words: [], notes: [String(count)] }] }
    return { labelKey, facts, more: count - facts.length }
  })
  const linked = isRecord(assetsLinked) ? assetsLinked : {}
  // `unknownIds` may be one id, a list or missing; wrapping it and flattening it makes a list of
  // each, from which only texts are counted.
  const [created, unknown] = [countOf(linked.created), [linked.unknownIds].flat().filter(textOf).length]
  const appearing = [
    created > 0 && t('ai.assistant.earlier.linked', { count: created }),
    unknown > 0 && t('ai.assistant.earlier.notFound', { count: unknown }),
  ].filter(Boolean)
  return {
    groups: [
      ...groups,
      {
        labelKey: 'ai.assistant.earlier.unlinkedEvents' as const,
        facts: recordsOf(unlinkedEvents).map(({ name }) => ({ words: [name] })),
      },
      {
        labelKey: 'ai.assistant.storyRecord.appearing' as const,
        facts: appearing.length > 0 ? [{ words: [], notes: appearing }] : [],
      },
    ],
    count: countOf(counts.total),
    about: [],
  }
}
