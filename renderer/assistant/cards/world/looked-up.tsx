/*
 * Turns the JSON results of the assistant's reading calls into rows that open to show grouped
 * facts. Each of the four renderers parses item.resultPreview, builds its groups and passes them
 * to LookedUp, which settles the label, the count, the hint that there is more and the way a
 * failed call looks. Members of a parsed result are typed unknown, because nothing vouches for
 * their shape. No state is kept here: rows, names and groups are derived again from the item on
 * every render.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import {
  ASSET_IMPORTANCES,
  ASSET_TYPES,
  type AssetImportance,
  PLOTLINE_LIFECYCLES,
} from '../../../../shared/story/index.ts'
import { cutText } from '../../../../shared/text/index.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { assetImportanceKeys, assetTypeLabelKeys } from '../../../story/index.ts'
import type { ArtifactTabRef } from '../../artifact-kinds.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { useNovelLanguage, useNovelLength } from '../novel-language.tsx'
import { toolLabelKey } from '../registry.ts'
import { hasFailed, recordsOf, textOf } from '../result.ts'
import { excerpt, firstOf } from '../story/excerpt.ts'
import { type StoryFacts, StoryFactList } from '../story/story-facts.tsx'
import { useStoryWords } from '../story/story-words.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { fieldLabelKey, fieldValue } from './change-texts.ts'

type Fields = Record<string, unknown>

/** As many characters as have room beside the name of the tool. */
const MAX_NAMES = 24

interface LookedUpProps {
  item: ToolItem
  groups: readonly StoryFacts[]
  count?: number
  /** What was looked for, or what was found: the row says so without being opened. */
  about?: readonly unknown[]
}

/** What the assistant has read of the novel's world, behind the row of its call. */
export function LookedUp({ item, groups, count, about = [] }: LookedUpProps) {
  const { t } = useTranslation()
  const lang = useNovelLanguage()
  // Entries without text are dropped before joining. If none is left, names is an empty string,
  // label is falsy and the row falls back to its usual label.
  const names = about.map(textOf).filter(Boolean).join(t('ai.assistant.ask.separator'))
  // The limit applies to the joined names, separators included: 24 characters stand whole, 25 are
  // cut and get an ellipsis.
  const label = names && (
    <>
      {t(toolLabelKey(item.toolName))} ·{' '}
      <span lang={lang} className="manuscript">
        {names.length > MAX_NAMES ? `${cutText(names, MAX_NAMES)}…` : names}
      </span>
    </>
  )
  // Stands after the hooks, which React needs in the same order on every render. The generic row
  // takes over the label, so a failed search still tells what it was for.
  if (hasFailed(item)) return <GenericToolRenderer item={item} label={label || undefined} />
  const { nextCursor } = parsedRecord(item.resultPreview)
  // Facts and count wait for the end of the call, while the label may show earlier. A count of 0
  // is shown as well, since only undefined leaves it out.
  const isDone = item.state === 'completed'
  return (
    <ToolDisclosure
      item={item}
      label={label || undefined}
      trailing={
        isDone &&
        count !== undefined && (
          <span className="shrink-0">{t('ai.assistant.document.results', { count })}</span>
        )
      }
    >
      {isDone && <StoryFactList groups={groups} />}
      {textOf(nextCursor) && (
        <p className="mt-2 ps-5 text-(--color-text-secondary)">{t('ai.assistant.read.moreAvailable')}</p>
      )}
    </ToolDisclosure>
  )
}

/**
 * Gives each row its fact and lays what firstOf returns beside the label. A group without rows is
 * not dropped here.
 */
const group = (
  labelKey: MessageKey,
  rows: readonly Fields[],
  fact: (row: Fields) => StoryFacts['facts'][0],
) => ({
  labelKey,
  ...firstOf(rows.map(fact)),
})

/** Undefined for what a shortened result no longer names. */
function artifactOf(kind: string, id: unknown, name: unknown, more: object): ArtifactTabRef | undefined {
  // Without an id there is nothing to refer to, so the fact gets no artifact. As more is spread
  // last, it must not carry a kind, id or title of its own.
  const known = textOf(id)
  return known === undefined ? undefined : { kind, id: known, title: textOf(name), ...more }
}

/** Rows without a name stand for themselves. */
const distinct = (rows: readonly Fields[], nameOf: (row: Fields) => unknown): Fields[] => [
  ...new Map(rows.map((row) => [nameOf(row) ?? row, row])).values(),
]

/**
 * The cast only widens the list so that includes accepts an unknown value. After this check the
 * value can serve as a key of assetImportanceKeys.
 */
export const isImportance = (value: unknown): value is AssetImportance =>
  (ASSET_IMPORTANCES as readonly unknown[]).includes(value)

/** Nothing for a relationship that still holds: it stands among the others. */
function endOf({ sourceName, targetName, changes }: Fields): Fields[] {
  // Relies on the changes standing in order of time, since the last one alone decides whether the
  // relationship has ended.
  const told = recordsOf(changes)
  const last = told.at(-1)
  if (last?.action !== 'clear') return []
  // The clearing change need not name a type, so the latest change that does supplies it: after
  // 'friend', then 'rival', then a clear without a type, this is 'rival'.
  const relationType = told.findLast((change) => textOf(change.relationType))?.relationType
  // The empty object keeps endedIn truthy when the chapter is missing. AssetsReadRenderer tells
  // ended relationships from standing ones by it.
  return [{ sourceName, targetName, relationType, endedIn: last.chapter ?? {} }]
}

export function AssetsReadRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const words = useStoryWords()
  const assets = recordsOf(parsedRecord(item.resultPreview).items)
  // Both ends of a relationship may have been read.
  const relations = distinct(
    assets.flatMap((asset) => recordsOf(asset.relations)),
    ({ relationRef }) => relationRef,
  )
  // An end has no relationRef, so its whole content is the key. The same end told by both assets
  // appears once, while ends that differ in type or chapter all stay.
  const ended = distinct(
    assets.flatMap(({ relationshipHistory }) => recordsOf(relationshipHistory).flatMap(endOf)),
    (end) => JSON.stringify(end),
  )
  // Assets are grouped in the order of ASSET_TYPES, and relationships follow, standing ones before
  // ended ones. coreSettingExcerpt is used only where coreSetting is null or undefined.
  const groups = [
    ...ASSET_TYPES.map((type) =>
      group(
        assetTypeLabelKeys[type],
        assets.filter((asset) => asset.type === type),
        ({ id, name, coreSetting, coreSettingExcerpt, importance, tags }) => ({
          words: [name, excerpt(coreSetting ?? coreSettingExcerpt)],
          artifact: artifactOf('asset', id, name, { assetType: type }),
          notes: [
            isImportance(importance) && t(assetImportanceKeys[importance]),
            ...(Array.isArray(tags) ? tags.map(textOf) : []),
          ],
        }),
      ),
    ),
    group(
      'assets.detail.relatedAssets',
      [...relations, ...ended],
      ({ sourceName, targetName, relationType, endedIn }) => ({
        words: [`${String(sourceName)} → ${String(targetName)}`],
        notes: endedIn
          ? [
              t('assets.detail.stateCleared', {
                facet: textOf(relationType) ?? t('assets.detail.relatedAssets'),
              }),
              words.chapter((endedIn as Fields).number),
            ]
          : [textOf(relationType)],
      }),
    ),
  ]
  const { name, keyword } = parsedRecord(item.argsText)
  // A search is labelled with its arguments, which are known before there is a result; other calls
  // are labelled with the names of the assets they returned.
  const about = item.toolName === 'list_assets' ? [name, keyword] : assets.map((asset) => asset.name)
  return <LookedUp item={item} groups={groups} count={assets.length} about={about} />
}

/**
 * Handles two shapes of result. In a 'plotline_timeline' the items are chapters and the plotline
 * stands in a member of its own; otherwise the items are the plotlines themselves.
 */
export function PlotlinesReadRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const words = useStoryWords()
  const { kind, plotline, items, total, projectId } = parsedRecord(item.resultPreview)
  const rows = recordsOf(items)
  const statusOf = (status: unknown) => {
    // Finding the status in the list narrows it to a literal from which a message key can be
    // built. An unlisted status gives undefined.
    const known = PLOTLINE_LIFECYCLES.find((lifecycle) => lifecycle === status)
    return known && t(`assets.plotlines.status.${known}`)
  }
  const lineOf = ({ id, name, currentState, lifecycleStatus }: Fields) => ({
    words: [name, excerpt(currentState)],
    artifact: textOf(projectId) ? artifactOf('plotline', id, name, { projectId }) : undefined,
    notes: [statusOf(lifecycleStatus)],
  })
  // Promises are nested in chapter rows, so each takes along the order of its row: two promises
  // opened in row 7 both carry chapterOrder 7. Being spread last, it replaces one the promise may
  // have.
  const promisesOf = (member: 'opensPromises' | 'paysOffPromises'): Fields[] =>
    rows.flatMap((row) =>
      recordsOf(row[member]).map((promise) => ({ ...promise, chapterOrder: row.chapterOrder })),
    )
  // In a timeline, lifecycleAction is worded as the status it leads to: 'resolve' as resolved,
  // 'reopen' as active. Other actions add no status.
  const groups =
    kind === 'plotline_timeline'
      ? [
          group('ai.assistant.artifact.plotlineTitle', recordsOf([plotline]), lineOf),
          group(
            'assets.detail.relatedChapters',
            rows,
            ({ chapterOrder, meaning, newCurrentState, lifecycleAction: action }) => ({
              words: [excerpt(meaning), excerpt(newCurrentState)],
              notes: [
                words.chapter(chapterOrder),
                (action === 'resolve' && statusOf('resolved')) || (action === 'reopen' && statusOf('active')),
              ],
            }),
          ),
          group(
            'ai.assistant.story.promisesOpened',
            promisesOf('opensPromises'),
            ({ description, chapterOrder, dueChapterOrder: order }) => ({
              words: [excerpt(description)],
              notes: [
                words.chapter(chapterOrder),
                typeof order === 'number' && t('ai.assistant.story.due', { order }),
              ],
            }),
          ),
          group(
            'ai.assistant.artifact.promise.kept',
            promisesOf('paysOffPromises'),
            ({ description, chapterOrder }) => ({
              words: [excerpt(description)],
              notes: [words.chapter(chapterOrder)],
            }),
          ),
        ]
      : [group('ai.assistant.artifact.plotlineTitle', rows, lineOf)]
  const about = (kind === 'plotline_timeline' ? recordsOf([plotline]) : rows).map(({ name }) => name)
  // A missing total becomes NaN and then 0, so a completed call shows a count either way.
  return <LookedUp item={item} groups={groups} count={Number(total) || 0} about={about} />
}

export function OutlineReadRenderer({ item }: { item: ToolItem }) {
  const words = useStoryWords()
  const length = useNovelLength()
  const rows = recordsOf(parsedRecord(item.resultPreview).items)
  // The row's words is renamed to count because words already holds the vocabulary from the hook.
  // A count of 0 adds no note.
  const groups = [
    group('ai.assistant.artifact.outlineTitle', rows, ({ number, title, summary, words: count }) => ({
      words: [title, excerpt(summary)],
      notes: [words.chapter(number), typeof count === 'number' && count > 0 && length(count)],
    })),
  ]
  return <LookedUp item={item} groups={groups} count={rows.length} about={rows.map(({ title }) => title)} />
}

/**
 * A novel is a single record, so each group holds one fact at most, and LookedUp gets neither a
 * count nor names for the label.
 */
export function NovelReadRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const length = useNovelLength()
  const { title, genre, language, description, progress } = parsedRecord(item.resultPreview)
  // Without the fallback, destructuring a missing progress would throw.
  const { totalWordCount } = (progress ?? {}) as Fields
  const fact = (field: 'name' | 'genre' | 'language' | 'description', value: unknown): StoryFacts => {
    const text = textOf(value)
    const shown = text && fieldValue(t, field, excerpt(text) ?? text)
    return { labelKey: fieldLabelKey('novel', field), facts: shown ? [{ words: [shown] }] : [] }
  }
  const count = typeof totalWordCount === 'number' && length(totalWordCount)
  const groups = [
    fact('name', title),
    fact('genre', genre),
    fact('language', language),
    fact('description', description),
    { labelKey: 'ai.assistant.overview.words' as const, facts: count ? [{ words: [count] }] : [] },
  ]
  return <LookedUp item={item} groups={groups} />
}
