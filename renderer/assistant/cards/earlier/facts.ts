import { isRecord } from '../../../../shared/json.ts'
import { ASSET_TYPES, PLOTLINE_LIFECYCLES } from '../../../../shared/story/index.ts'
import { cutText } from '../../../../shared/text/index.ts'
import { assetTypeLabelKeys, type MessageKey, useTranslation } from '../../../shell/index.ts'
import { recordsOf, textOf } from '../result.ts'
import type { StoryFact, StoryFacts } from '../story/story-facts.tsx'
import { useStoryWords } from '../story/story-words.ts'

type Fields = Record<string, unknown>

interface Facts {
  groups: StoryFacts[]
  count: number
  about: unknown[]
}

const MAX_ROWS = 20
const EXCERPT = 200
const excerpt = (...texts: unknown[]) => {
  const text = texts.map(textOf).find(Boolean)
  return text && text.length > EXCERPT ? `${cutText(text, EXCERPT)}…` : text
}

/** Under these names results held what was found. */
const LISTS = ['items', 'assets', 'plotlines', 'chapters', 'events', 'nodes', 'changes']

/**
 * What an earlier call has read of the story, by the shape of its result: several tools gave the same. Undefined for
 * anything else.
 */
export function useFacts(): (result: unknown) => Facts | undefined {
  const { t } = useTranslation()
  const words = useStoryWords()

  const factOf = (row: Fields): StoryFact => {
    const { id, name, title, type, orderIndex, chapterOrder, lifecycleStatus, status } = row
    const isAsset = ASSET_TYPES.some((known) => known === type)
    const called = textOf(name) ?? textOf(title)
    const lifecycle = PLOTLINE_LIFECYCLES.find((known) => known === lifecycleStatus)
    return {
      words: [
        called,
        excerpt(
          row.summary,
          row.outlineSummary,
          row.coreSetting,
          row.core_setting,
          row.snippet,
          row.currentState,
        ),
        excerpt(row.canonicalDetail, row.meaning, row.newCurrentState, row.excerpt),
      ],
      artifact: isAsset && textOf(id) ? { kind: 'asset', id: String(id), title: called } : undefined,
      notes: [
        words.chapter(orderIndex ?? chapterOrder),
        lifecycle && t(`assets.plotlines.status.${lifecycle}`),
        // The author has given an asset its status.
        isAsset ? textOf(row.currentStatus ?? row.current_status ?? status) : undefined,
      ],
    }
  }

  /** What stands in a row beside what the row is. */
  const partsOf = (row: Fields): [MessageKey, StoryFact[]][] => {
    const knowledge = isRecord(row.knowledge) ? row.knowledge : row
    const name = textOf(row.name) ?? textOf(knowledge.name)
    return [
      [
        'assets.detail.relatedAssets',
        [...recordsOf(row.relations), ...recordsOf(row.participants)].map((relation) => ({
          words: [
            [relation.sourceAssetName ?? name, relation.targetAssetName ?? relation.targetName].join(' → '),
          ],
          notes: [textOf(relation.label) ?? textOf(relation.relationType)],
        })),
      ],
      [
        'ai.assistant.story.states',
        recordsOf(row.states).map(({ facet, value, sourceChapter }) => ({
          words: [name, facet, excerpt(value)],
          notes: [isRecord(sourceChapter) ? words.chapter(sourceChapter.orderIndex) : undefined],
        })),
      ],
      [
        'ai.assistant.story.beliefs',
        recordsOf(knowledge.claims).map(({ claimText, stance }) => ({
          words: [name, excerpt(claimText)],
          notes: [words.stance(stance)],
        })),
      ],
      [
        'ai.assistant.story.awareness',
        recordsOf(knowledge.eventAwareness).map(({ eventName, awareness }) => ({
          words: [name, eventName],
          notes: [words.awareness(awareness)],
        })),
      ],
      [
        'assets.detail.relatedChapters',
        [...recordsOf(row.timeline), ...recordsOf(row.recentEffects)].map(factOf),
      ],
    ]
  }

  return (result) => {
    const rows = rowsOf(result)
    if (!rows) return undefined
    const groups = new Map<MessageKey, StoryFact[]>()
    const add = (labelKey: MessageKey, facts: readonly StoryFact[]) => {
      const told = facts.filter((fact) => fact.words.some(textOf))
      if (told.length > 0) groups.set(labelKey, [...(groups.get(labelKey) ?? []), ...told])
    }
    for (const row of rows) {
      add(labelOf(row), [factOf(row)])
      for (const [labelKey, facts] of partsOf(row)) add(labelKey, facts)
    }
    return {
      groups: Array.from(groups, ([labelKey, facts]) => ({
        labelKey,
        facts: facts.slice(0, MAX_ROWS),
        more: facts.length - MAX_ROWS,
      })),
      count: rows.length,
      about: rows.map((row) => textOf(row.name) ?? row.title),
    }
  }
}

function labelOf(row: Fields): MessageKey {
  const type = ASSET_TYPES.find((known) => known === String(row.type ?? row.kind).toLowerCase())
  if (type) return assetTypeLabelKeys[type]
  if ('lifecycleStatus' in row || 'timeline' in row) return 'ai.assistant.artifact.plotlineTitle'
  if ('nodeType' in row || 'wordCount' in row || 'outlineSummary' in row)
    return 'ai.assistant.artifact.outlineTitle'
  return 'ai.assistant.story.events'
}

/** What was hidden from the assistant, since it came later in the book, stays hidden here. */
function rowsOf(result: unknown): Fields[] | undefined {
  const isTold = (row: Fields) => row.visibleAtAnchor !== false && !row.error
  if (Array.isArray(result)) return recordsOf(result).filter(isTold)
  if (!isRecord(result)) return undefined
  const list = LISTS.find((name) => Array.isArray(result[name]))
  if (list) return recordsOf(result[list]).filter(isTold)
  if (isRecord(result.event)) {
    const chain = isRecord(result.chain) ? recordsOf(result.chain.nodes) : []
    return [result.event, ...chain.filter(({ name }) => name !== (result.event as Fields).name)].filter(
      isTold,
    )
  }
  return (textOf(result.name) ?? textOf(result.title)) ? [result] : undefined
}
