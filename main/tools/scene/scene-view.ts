/*
 * Rewrites a scene state into the compact form that a model reads, in the language of the scope.
 * `sceneView` goes through the sections, renames fields, swaps chapter ids for numbers and joins
 * what the state keeps apart. For that it builds one map of asset names, which relationships,
 * event hints and reading hints share. `relevanceOf` and `reasonOf` turn ids and kinds into
 * sentences taken from `PHRASES`. Nothing is read from the database here, so the same function can
 * serve to measure a state and to show it.
 */
import type { AssetType } from '../../../shared/story/index.ts'
import type { ToolScope } from '../../assistant/index.ts'
import type { EntrySceneState, EventHint, ProseReadHint } from '../../story/index.ts'
import { withoutEmpty } from '../catalogue/without-empty.ts'
import type { DocumentLocator } from '../documents/locators.ts'

type Language = ToolScope['language']

/** As `manage_assets` speaks of them. */
const OWN_TEXTS: Partial<Record<AssetType, string>> = {
  character: 'wouldNever',
  location: 'travel',
  item: 'limits',
  rule: 'exceptions',
  event: 'storyTime',
}

/**
 * Both languages must have the same keys, because they are looked up by values from the state:
 * `roles` by the kind of awareness, next to `involved` for those who took part.
 */
const PHRASES = {
  'zh-CN': {
    inScene: (who: string) => `本场景候选资产相关：${who}`,
    cited: '活跃情节线引用的事件',
    person: (name: string, roles: readonly string[]) => `${name}（${roles.join('、')}）`,
    roles: { involved: '参与', aware: '知情', unknown: '不知情' },
    and: '、',
    // The number is that of the previous chapter, not of the one about to be written.
    chapter_ending: (order: number) =>
      `上一章（第 ${order} 章）的结尾：本章开场必须接得上这里的时间、地点与未完的动作。`,
    mention_range: (names: string) =>
      `上一章写到${names}的位置；读原文确认${names}离开这一章时的处境与语气，不要凭结构化字段推测。`,
    keyword_search:
      '上一章关联了这些资产但没有记录正文坐标：用 find_documents 按这些名称/别名定位，再用 read_document 读那一段。',
  },
  'en-US': {
    inScene: (who: string) => `About this scene: ${who}`,
    cited: 'An active plotline rests on it',
    person: (name: string, roles: readonly string[]) => `${name} (${roles.join(', ')})`,
    roles: { involved: 'took part', aware: 'knows', unknown: "doesn't know" },
    and: ', ',
    chapter_ending: (order: number) =>
      `How the previous chapter (${order}) ends: the opening must follow on its time, place and unfinished action.`,
    mention_range: (names: string) =>
      `Where the previous chapter speaks of ${names}: read how it leaves them, don't guess from the records.`,
    keyword_search:
      'The previous chapter speaks of these without saying where: find the passage by these names with find_documents, then read it with read_document.',
  },
}

/**
 * The scene state as a model reads it. Chapters go by number; who took part in an event and who knows of it stands with the
 * event. Ids stay under the names by which `storyContextHandles` finds them.
 */
export function sceneView(state: EntrySceneState, previousBody: DocumentLocator | null, language: Language) {
  // The ledger can be missing, which the fallback to an empty object below allows for.
  const { target, inputSources, danglingLedger } = state
  // The map keeps the order of the continuity assets, and `relevanceOf` names people in that
  // order.
  const names = new Map(state.continuityAssets.map(({ assetId, name }) => [assetId, name]))
  // The underscored names only take these fields out, so that `dangling` holds the rest of the
  // ledger without its chapter id and title.
  const { chapterId: _chapterId, title: _title, ...dangling } = danglingLedger ?? {}
  // A planned length of zero and the two zero counts of further plotlines and promises become
  // null, so they don't read as facts. A character who has neither claims nor events left out is
  // dropped from `characterKnowledge`, since awareness of named events is told with the events.
  return withoutEmpty({
    target: {
      number: target.orderIndex,
      title: target.title,
      outline: target.outline,
      plannedWords: target.plannedWords || null,
    },
    povCandidates: inputSources.povCandidates,
    unknownRefs: inputSources.unknownRefs.map((assetId) => ({ assetId })),
    continuityAssets: state.continuityAssets.map(({ sources: _sources, ownText, ...asset }) => ({
      ...asset,
      [OWN_TEXTS[asset.type] ?? 'detail']: ownText,
    })),
    relationships: state.bonds.map(({ sourceAssetId, targetAssetId, relationType, description }) => {
      // Names stand in the direction of the bond, source first.
      const ends = [sourceAssetId, targetAssetId].map((id) => names.get(id)).join(' → ')
      // An empty part is skipped together with its separator: "Mei → Wren: sister. They quarrel"
      // becomes "Mei → Wren: sister" when there is no description.
      return `${ends}: ${[relationType, description].filter(Boolean).join('. ')}`
    }),
    entryStates: state.entryStates.map(({ states, ...asset }) => ({
      ...asset,
      states: states.map(({ facet, value, sourceChapterOrderIndex: chapter }) => ({ facet, value, chapter })),
    })),
    characterKnowledge: state.characterKnowledge
      .filter(({ claims, moreEvents }) => claims.length + moreEvents > 0)
      .map(({ assetId, name, claims, moreClaims, moreEvents }) => ({
        assetId,
        name,
        claims: claims.map(({ sourceChapterOrderIndex: chapter, ...claim }) => ({ ...claim, chapter })),
        ...(moreClaims > 0 && { moreClaims }),
        ...(moreEvents > 0 && { moreEvents }),
      })),
    activePlotlines: state.activePlotlines.map((plotline) => ({
      plotlineRef: plotline.plotlineId,
      name: plotline.name,
      status: plotline.lifecycleStatus,
      state: plotline.currentState,
      intent: plotline.intentSummary,
      guidance: plotline.agentGuidance,
      lastChapter: plotline.lastEffectChapterOrderIndex,
    })),
    moreActivePlotlines: state.moreActivePlotlines || null,
    duePromises: state.duePromises.map((promise) => ({
      promiseRef: promise.promiseRef,
      plotlineRef: promise.plotlineId,
      plotline: promise.plotlineName,
      description: promise.description,
      madeInChapter: promise.plantedChapterOrderIndex,
      dueChapter: promise.dueChapterOrderIndex,
      reason: promise.reason,
    })),
    moreDuePromises: state.moreDuePromises || null,
    eventHints: state.eventHints.map((event) => ({
      eventRef: event.eventRef,
      name: event.name,
      summary: event.summary,
      chapter: event.sourceChapter.orderIndex,
      relevance: relevanceOf(state, event, names, language),
    })),
    proseReadHints: state.proseReadHints.map((hint) => ({
      kind: hint.kind,
      ...('keywords' in hint && { keywords: hint.keywords }),
      reason: reasonOf(hint, inputSources.previousChapter?.orderIndex ?? 0, names, language),
      ...('offset' in hint && {
        bodyRead: { ...previousBody, offset: hint.offset, limit: hint.maxChars },
      }),
    })),
    danglingLedger: danglingLedger && dangling,
  }) as Record<string, unknown>
}

/**
 * Tells why an event matters to this scene, by naming the scene's assets that took part in it or
 * whose awareness of it is recorded. Assets outside the scene are not mentioned.
 */
function relevanceOf(
  { characterKnowledge }: EntrySceneState,
  { eventRef, involvedAssetIds }: EventHint,
  names: ReadonlyMap<string, string>,
  language: Language,
): string {
  const phrases = PHRASES[language]
  // Awareness is stored per character, so it is turned round here: for this one event, from the
  // character's id to what is recorded.
  const awareness = new Map(
    characterKnowledge.flatMap(({ assetId, eventAwareness }) =>
      eventAwareness
        .filter((known) => known.eventRef === eventRef)
        .map((known) => [assetId, known.awareness]),
    ),
  )
  const people = [...names].flatMap(([assetId, name]) => {
    // Undefined means that nothing is recorded, which differs from the recorded value `unknown`.
    // Only the latter makes the text say that somebody doesn't know.
    const known = awareness.get(assetId)
    // Both can hold for one person. If Mei took part and knows, the English text is "Mei (took
    // part, knows)".
    const roles = [
      ...(involvedAssetIds.includes(assetId) ? [phrases.roles.involved] : []),
      ...(known ? [phrases.roles[known]] : []),
    ]
    // An empty list makes `flatMap` leave out those without any role.
    return roles.length ? [phrases.person(name, roles)] : []
  })
  // With nobody of the scene connected to it, the event is explained by the plotline that cites
  // it.
  return people.length ? phrases.inScene(people.join(phrases.and)) : phrases.cited
}

/**
 * Picks the sentence that tells the model why to read on, by the kind of the hint.
 */
function reasonOf(
  hint: ProseReadHint,
  previousOrder: number,
  names: ReadonlyMap<string, string>,
  language: Language,
): string {
  const phrases = PHRASES[language]
  if (hint.kind === 'chapter_ending') return phrases.chapter_ending(previousOrder)
  if (hint.kind === 'keyword_search') return phrases.keyword_search
  // What remains is a range that mentions assets. An asset that isn't among the names, for
  // instance because it was given up for length, appears by its id.
  return phrases.mention_range(hint.assetRefs.map((id) => names.get(id) ?? id).join(phrases.and))
}
