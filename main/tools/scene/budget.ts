/*
 * Shrinks a scene state until its measured size fits a token limit, and reports what was given up.
 * The removals are listed once from the given state, then applied one by one, each to what the
 * last one left, with the size measured again after each step. The given state is copied and not
 * changed. If the list runs out first, the smallest state reached is returned with `overBudget`
 * set, so the caller must expect a state above the limit.
 */
import type { EntrySceneState } from '../../story/index.ts'

/** What of a scene state a model doesn't get to see, and why. */
interface SceneBudget {
  limitTokens: number
  estimatedTokens: number
  narrowed: boolean
  omitted: ('eventHints' | 'proseReadHints' | 'continuityAssets')[]
  narrowedAssetRefs: string[]
  overBudget: boolean
}

const SCENE_BUDGET_TOKENS = 10_000
/** These stay, however much there is to say. */
const MIN_CONTINUITY_ASSETS = 4

/**
 * One step of narrowing. `from` receives the state as the earlier steps left it, so it must not
 * rely on positions in the state that the list was made from.
 */
type Removal = {
  kind: SceneBudget['omitted'][number]
  assetId?: string
  from: (state: EntrySceneState) => EntrySceneState
}

/** Gives up what can best be done without, until the rest fits: hints first, then who was only mentioned. */
export function fitScene(
  given: EntrySceneState,
  sizeOf: (state: EntrySceneState) => number,
  limitTokens = SCENE_BUDGET_TOKENS,
): { state: EntrySceneState; budget: SceneBudget } {
  let state = given
  let estimatedTokens = sizeOf(state)
  const omitted = new Set<Removal['kind']>()
  const narrowedAssetRefs: string[] = []
  // A state that fits from the start gets no list at all and is returned as the same object.
  for (const { kind, assetId, from } of estimatedTokens > limitTokens ? removalsFor(given) : []) {
    if (estimatedTokens <= limitTokens) break
    state = from(state)
    omitted.add(kind)
    if (assetId) narrowedAssetRefs.push(assetId)
    estimatedTokens = sizeOf(state)
  }
  const budget: SceneBudget = {
    limitTokens,
    estimatedTokens,
    narrowed: omitted.size > 0,
    omitted: [...omitted],
    narrowedAssetRefs,
    overBudget: estimatedTokens > limitTokens,
  }
  return { state, budget }
}

/**
 * The order here is the order of sacrifice. The first four assets stay whatever their sources, and
 * so does a later one with any source besides the mention. Of seven assets a0 to a6 where only a5
 * is explicit, a6 goes first and then a4.
 */
const removalsFor = ({ eventHints, proseReadHints, continuityAssets }: EntrySceneState): Removal[] => [
  ...eventHints.map((): Removal => ({ kind: 'eventHints', from: withoutLastEvent })),
  ...proseReadHints
    .filter(({ kind }) => kind !== 'chapter_ending')
    .map((): Removal => ({ kind: 'proseReadHints', from: withoutLastReadHint })),
  ...continuityAssets
    .slice(MIN_CONTINUITY_ASSETS)
    .filter(({ sources }) => sources.every((source) => source === 'previous_chapter_mention'))
    .reverse()
    .map(({ assetId }): Removal => ({
      kind: 'continuityAssets',
      assetId,
      from: (state) => withoutAsset(state, assetId),
    })),
]

/** Nobody is told who knows of an event that isn't named. */
function withoutLastEvent(state: EntrySceneState): EntrySceneState {
  const eventHints = state.eventHints.slice(0, -1)
  const named = new Set(eventHints.map(({ eventRef }) => eventRef))
  return {
    ...state,
    eventHints,
    characterKnowledge: state.characterKnowledge.map((character) => {
      // This keeps awareness of the named events only, so the first removal also moves awareness
      // of events that had no hint into `moreEvents`.
      const eventAwareness = character.eventAwareness.filter(({ eventRef }) => named.has(eventRef))
      const dropped = character.eventAwareness.length - eventAwareness.length
      return { ...character, eventAwareness, moreEvents: character.moreEvents + dropped }
    }),
  }
}

/** The ending always comes first, and stays. */
const withoutLastReadHint = (state: EntrySceneState): EntrySceneState => ({
  ...state,
  proseReadHints: state.proseReadHints.slice(0, -1),
})

/**
 * The asset has to leave each of these lists together: a bond or entry state left behind would
 * speak of somebody whom the scene no longer introduces.
 */
function withoutAsset(state: EntrySceneState, dropped: string): EntrySceneState {
  const others = <Entry extends { assetId: string }>(entries: readonly Entry[]) =>
    entries.filter(({ assetId }) => assetId !== dropped)
  return {
    ...state,
    inputSources: {
      ...state.inputSources,
      previousChapterMentionRefs: state.inputSources.previousChapterMentionRefs.filter(
        (id) => id !== dropped,
      ),
    },
    continuityAssets: others(state.continuityAssets),
    bonds: state.bonds.filter(
      ({ sourceAssetId, targetAssetId }) => sourceAssetId !== dropped && targetAssetId !== dropped,
    ),
    entryStates: others(state.entryStates),
    characterKnowledge: others(state.characterKnowledge),
  }
}
