/*
 * Compares the ledger and the plotlines with a plain list after random sequences of steps. Author
 * carries out a step through the real functions on a StoryOnPaper and mirrors it in its
 * PlainLedger; the ids that the real functions return tie the two together. When all steps are
 * taken, the test asks both what holds at the entry of each chapter and behind the last one, then
 * checks the tables of current relations and states against the whole book. A step with nothing to
 * act on has to leave both sides alone, or they drift apart.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { type ChapterPlace, placeOfNumber } from '../novel/index.ts'
import { runInTransaction } from '../runtime/index.ts'
import { findChapterAnchorRow } from './facts/index.ts'
import {
  readAssetStatesAtChapterEntry,
  readCharacterClaimsAtOrder,
  readCurrentAssetStates,
  readEventAwarenessAtOrder,
  readRelationsAtOrder,
  readRelationsForAssetAtOrder,
  rebuildStateProjection,
  recordClaimStance,
  recordEventAwareness,
  recordRelationChange,
  recordStateDelta,
  retractClaimStance,
  retractEventAwareness,
  retractStateDelta,
  reviseRelationByRef,
  reviseStateDelta,
  upsertClaim,
} from './ledger/index.ts'
import { foldStates } from './ledger/state-reads.ts'
import {
  createPlotline,
  derivePlotlineEffectStates,
  recordPlotlineEffect,
  retractPlotlineEffect,
} from './plotlines/index.ts'
import { StoryOnPaper } from './story-on-paper.ts'

// Whatever is recorded, corrected, taken back, emptied or deleted, in whatever order: at every chapter the ledger
// must say what a list says that keeps each record and looks through all of them anew.

interface Fact {
  /**
   * The id that the ledger returned. A later fact with the same id replaces this one.
   */
  id: string
  family: 'state' | 'relation' | 'stance' | 'awareness' | 'plotline'
  /**
   * What the fact is about, written exactly as Author.read writes it: the relation's ref, the
   * plotline's id, or two ids with a space between them.
   */
  key: string
  /** Null when it clears the key. */
  value: string | null
  /**
   * Null for a fact that holds from the beginning.
   */
  chapter: string | null
}

/**
 * The yardstick of the test. A chapter's place is its position in the array, so deleting one moves
 * the later ones forward without touching any fact.
 */
class PlainLedger {
  facts: Fact[] = []
  /** In the order of the book. */
  chapters: { id: string; written: boolean }[] = []

  /**
   * Recording the same thing from the same chapter again returns the same id, so the old fact has
   * to go first; otherwise both would be folded.
   */
  record(fact: Fact): void {
    this.facts = [...this.facts.filter(({ id }) => id !== fact.id), fact]
  }

  /** What holds before the chapter at this place; timeless facts come first. */
  holds(family: Fact['family'], before: number): Record<string, string> {
    const holding = new Map<string, string>()
    // The leading null stands for the timeless facts. With before = 0 they are all that is left;
    // with 2 the first two chapters are added.
    const places = [null, ...this.chapters.slice(0, before)]
    for (const chapter of places) {
      // Only states wait for text: the other families still count when their chapter has been
      // emptied. Timeless facts pass, since null has no written flag.
      if (family === 'state' && chapter?.written === false) continue
      for (const fact of this.facts) {
        if (fact.family !== family || fact.chapter !== (chapter?.id ?? null)) continue
        // A clearing fact removes what earlier chapters set, and a later chapter can set the key
        // again.
        if (fact.value === null) holding.delete(fact.key)
        else holding.set(fact.key, fact.value)
      }
    }
    return Object.fromEntries(holding)
  }
}

/**
 * These names serve as asset ids too, as do the names of the two events.
 */
const ASSETS = ['Ada', 'Bo', 'Cy']
const FACETS = ['place', 'wound']
const CLAIMS = ['the king lives', 'the gate is shut']

/**
 * A step holds no ids, only numbers and choices that fit any situation, so a sequence stays usable
 * when steps are left out of it. States are listed twice to come up more often. The field other is
 * 0 or 1 and picks one of two facets, claims, events or plotlines.
 */
const step = fc.record({
  what: fc.constantFrom(
    'state',
    'state',
    'relation',
    'stance',
    'awareness',
    'plotline',
    'revise',
    'retract',
    'add chapter',
    'empty chapter',
    'write chapter',
    'delete chapter',
  ),
  /** Chosen from what there is when the step is taken. */
  pick: fc.nat(50),
  asset: fc.constantFrom(...ASSETS),
  other: fc.nat(1),
  clears: fc.boolean(),
  value: fc.constantFrom('one', 'two', 'three'),
})
/**
 * Derived from the generator, so that a field added there is known to take() as well.
 */
type Step = typeof step extends fc.Arbitrary<infer T> ? T : never

/**
 * Keeps the real story and the plain list in step. Every change has to reach both within the same
 * call of take().
 */
class Author {
  readonly story = new StoryOnPaper()
  readonly plain = new PlainLedger()
  readonly claimIds: string[]
  readonly plotlineIds: string[]
  /**
   * The ledger gives out a relation's ref, so it is remembered here by asset and event number. An
   * entry stays when the relation's records are gone, which is why take() checks the facts as
   * well.
   */
  private readonly relationRefs = new Map<string, string>()

  constructor() {
    const { connection, projectId } = this.story
    for (const name of ASSETS) this.story.asset(name)
    for (const name of ['fire', 'feast']) this.story.asset(name, 'event')
    this.claimIds = CLAIMS.map((text) => upsertClaim(connection, projectId, text).claim.id)
    this.plotlineIds = ['Feud', 'Heir'].map((name) => createPlotline(connection, { projectId, name }).id)
    // Three written chapters to begin with, so that the first steps have something to refer to.
    for (let index = 0; index < 3; index++) this.addChapter()
  }

  private addChapter(): void {
    this.plain.chapters.push({ id: this.story.chapter(), written: true })
  }

  /** Any chapter, or none: the fact then holds from the beginning. */
  private anywhere = (pick: number): string | null =>
    [null, ...this.plain.chapters][pick % (this.plain.chapters.length + 1)]?.id ?? null

  /**
   * Carries out one step on both sides. Returning early means that neither side was changed.
   */
  take({ what, pick, asset, other, clears, value }: Step): void {
    const { connection, projectId } = this.story
    const { plain } = this
    // Undefined once all chapters are deleted, as the remainder by 0 is NaN. With three chapters a
    // pick of 5 gives the third one here (5 % 3 = 2), while anywhere(5) gives the first (5 % 4 =
    // 1, after null at 0).
    const chapter = plain.chapters[pick % plain.chapters.length]
    const sourceChapterId = this.anywhere(pick)
    // Any of the recorded facts, not necessarily the newest; undefined while there are none.
    const latest = plain.facts[pick % plain.facts.length]
    switch (what) {
      case 'state': {
        const facet = FACETS[other]!
        const change = clears ? ({ action: 'clear' } as const) : ({ action: 'set', value } as const)
        const { id } = recordStateDelta(connection, projectId, {
          assetId: asset,
          facet,
          sourceChapterId,
          ...change,
        })
        const key = `${asset} ${facet}`
        return plain.record({
          id,
          family: 'state',
          key,
          value: clears ? null : value,
          chapter: sourceChapterId,
        })
      }
      case 'relation': {
        const key = `${asset} ${other}`
        const relationRef = this.relationRefs.get(key)
        // There is no ref to clear before this pair was first related.
        if (clears && !relationRef) return
        // A relation whose every record is gone with its chapters is a new one.
        const known = plain.facts.some(
          (fact) => fact.family === 'relation' && fact.key === relationRef && fact.value,
        )
        // A relation can only be cleared while at least one record that sets it is left.
        if (clears && !known) return
        const ends = { sourceAssetId: asset, targetAssetId: ['fire', 'feast'][other]! }
        const change = recordRelationChange(
          connection,
          projectId,
          clears
            ? { action: 'clear', relationRef: relationRef!, sourceChapterId }
            : {
                action: 'set',
                relationRef: known ? relationRef : null,
                ...ends,
                relationType: value,
                sourceChapterId,
              },
        )
        // Either the ref that was passed in or, for a relation that begins anew, the one just
        // given out.
        this.relationRefs.set(key, change.relationRef)
        return plain.record({
          id: change.id,
          family: 'relation',
          key: change.relationRef,
          value: clears ? null : value,
          chapter: sourceChapterId,
        })
      }
      case 'stance': {
        // Unknown is a stance like the others and stays in the fold as a value; it does not clear
        // the key. Awareness works the same way.
        const stance = clears ? 'unknown' : 'believes'
        const claimId = this.claimIds[other]!
        const input = { characterAssetId: asset, claimId, stance, sourceChapterId } as const
        const { id } = recordClaimStance(connection, projectId, input)
        const key = `${asset} ${claimId}`
        return plain.record({ id, family: 'stance', key, value: stance, chapter: sourceChapterId })
      }
      case 'awareness': {
        // Awareness needs a chapter and can't be timeless, so the step is dropped when there is
        // none. Plotline effects are alike in this.
        if (!chapter) return
        const awareness = clears ? 'unknown' : 'aware'
        const eventAssetId = ['fire', 'feast'][other]!
        const input = {
          characterAssetId: asset,
          eventAssetId,
          awareness,
          sourceChapterId: chapter.id,
        } as const
        const { id } = recordEventAwareness(connection, projectId, input)
        const key = `${asset} ${eventAssetId}`
        return plain.record({ id, family: 'awareness', key, value: awareness, chapter: chapter.id })
      }
      case 'plotline': {
        if (!chapter) return
        const plotlineId = this.plotlineIds[other]!
        const effect = { plotlineId, sourceChapterId: chapter.id, meaning: 'Moves.', newCurrentState: value }
        const { id } = recordPlotlineEffect(connection, projectId, effect)
        return plain.record({ id, family: 'plotline', key: plotlineId, value, chapter: chapter.id })
      }
      case 'revise':
        // Revising a clearing record turns it into one that sets a value. The id stays, so the
        // fact is changed in place.
        if (latest?.family === 'state') {
          reviseStateDelta(connection, projectId, latest.id, { action: 'set', value })
          latest.value = value
        } else if (latest?.family === 'relation') {
          const places = [null, ...plain.chapters.map(({ id }) => id)]
          // The picked fact may itself be a clearing one; it only tells which relation is meant.
          // Without a record that sets something there is nothing to revise.
          const sets = plain.facts.filter(({ key, value: held }) => key === latest.key && held)
          if (sets.length === 0) return
          reviseRelationByRef(connection, projectId, latest.key, { relationType: value })
          // The revision lands on the last setting record in the order of the book, not on the
          // picked one. If the relation is set from the beginning and again in the second chapter,
          // the second chapter's record changes.
          sets.sort((one, next) => places.indexOf(one.chapter) - places.indexOf(next.chapter)).at(-1)!.value =
            value
        }
        return
      case 'retract': {
        const retract = {
          state: retractStateDelta,
          stance: retractClaimStance,
          awareness: retractEventAwareness,
          plotline: retractPlotlineEffect,
        }
        // Relations are not taken back in this test; they end by being cleared or with their
        // chapters.
        if (!latest || latest.family === 'relation') return
        retract[latest.family](connection, projectId, latest.id)
        plain.facts = plain.facts.filter((fact) => fact !== latest)
        return
      }
      case 'add chapter':
        return this.addChapter()
      case 'empty chapter':
      case 'write chapter':
        if (!chapter) return
        // The facts of an emptied chapter stay in the list, so its states hold again as soon as it
        // is written.
        chapter.written = what === 'write chapter'
        return this.story.write(chapter.id, chapter.written ? 'Again.' : '')
      case 'delete chapter':
        if (!chapter) return
        this.story.deleteChapter(chapter.id)
        plain.chapters = plain.chapters.filter((kept) => kept !== chapter)
        // A deleted chapter takes its facts with it, in contrast to an emptied one.
        plain.facts = plain.facts.filter((fact) => fact.chapter !== chapter.id)
    }
  }

  /** What the ledger says at the entry of the chapter at this place. */
  read(place: ChapterPlace): Record<Fact['family'], Record<string, string>> {
    // Each family is reduced to the keys and values that take() recorded, so that the two sides
    // can be compared as plain objects whatever the order of the rows.
    const { connection, projectId } = this.story
    return {
      state: Object.fromEntries(
        foldStates(connection, projectId, {}, { before: place }).map((row) => [
          `${row.assetId} ${row.facet}`,
          row.value!,
        ]),
      ),
      relation: Object.fromEntries(
        readRelationsAtOrder(connection, projectId, place).map((row) => [row.relationRef, row.relationType]),
      ),
      stance: Object.fromEntries(
        readCharacterClaimsAtOrder(connection, projectId, place).map((row) => [
          `${row.characterAssetId} ${row.claimId}`,
          row.stance,
        ]),
      ),
      awareness: Object.fromEntries(
        readEventAwarenessAtOrder(connection, projectId, place).map((row) => [
          `${row.characterAssetId} ${row.eventAssetId}`,
          row.awareness,
        ]),
      ),
      plotline: Object.fromEntries(
        [...derivePlotlineEffectStates(connection, projectId, place)].map(([id, row]) => [
          id,
          row.currentState!,
        ]),
      ),
    }
  }
}

// With areTwins every chapter gets number 1 and its former number as its creation time: SQLite
// reads the old row for both assignments, so chapters 1, 2 and 3 become three of number 1, created
// at 1, 2 and 3. Their order must come out the same.
test('whatever happens to records and chapters, every chapter is read as if all records were folded anew', () => {
  fc.assert(
    fc.property(fc.array(step, { minLength: 5, maxLength: 40 }), fc.boolean(), (steps, areTwins) => {
      const author = new Author()
      const { plain, story } = author
      const { connection, projectId } = story
      // Nothing is compared between the steps, only what the whole sequence leaves behind.
      runInTransaction(connection, () => steps.forEach((taken) => author.take(taken)))
      // As several computers leave them: chapters of one number, of which the oldest comes first.
      if (areTwins) connection.exec('UPDATE chapters SET created_at = order_index, order_index = 1')
      const end = plain.chapters.length
      // Runs one past the last chapter. With three chapters, before = 3 has no target and reads
      // from number 4, which lies behind them all, twins included.
      for (let before = 0; before <= end; before++) {
        const target = plain.chapters[before]
        const place = target && findChapterAnchorRow(connection, projectId, target.id)
        expect(author.read(place ?? placeOfNumber(end + 1))).toEqual({
          state: plain.holds('state', before),
          relation: plain.holds('relation', before),
          stance: plain.holds('stance', before),
          awareness: plain.holds('awareness', before),
          plotline: plain.holds('plotline', before),
        })
        // This function wants a chapter's id, so behind the last chapter both sides are simply
        // empty.
        const states = target
          ? readAssetStatesAtChapterEntry(connection, projectId, target.id, { assetIds: ASSETS })
          : []
        expect(Object.fromEntries(states.map((row) => [`${row.assetId} ${row.facet}`, row.value]))).toEqual(
          target ? plain.holds('state', before) : {},
        )
      }
      // Every relation starts from one of these assets, so asking for each of them in turn must
      // bring up all relations that hold.
      const byAsset = ASSETS.flatMap((id) =>
        readRelationsForAssetAtOrder(connection, projectId, id, placeOfNumber(end + 1)),
      )
      expect(new Set(byAsset.map(({ relationRef }) => relationRef))).toEqual(
        new Set(Object.keys(plain.holds('relation', end))),
      )
      // The stored table is read directly, to see that it was kept up to date by the writes alone.
      const relations = connection
        .prepare('SELECT relation_ref, relation_type FROM asset_relation_current')
        .raw()
      expect(Object.fromEntries(relations.all() as [string, string][])).toEqual(plain.holds('relation', end))
      // Nobody tells the states' projection that a text was emptied; the next start brings it in line.
      rebuildStateProjection(connection, projectId)
      // Builds the same key as take() does, asset and facet with a space between.
      const states = connection
        .prepare("SELECT asset_id || ' ' || facet, value FROM asset_state_current")
        .raw()
      expect(Object.fromEntries(states.all() as [string, string][])).toEqual(plain.holds('state', end))
      expect(readCurrentAssetStates(connection, projectId)).toHaveLength(
        Object.keys(plain.holds('state', end)).length,
      )
      // Each run opens a story of its own, so its connection is closed before the next one.
      connection.close()
    }),
    { numRuns: 150 },
  )
})
