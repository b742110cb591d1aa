/*
 * Holds the steps from which a random history of a Book can be put together, in two tables that
 * pair a weight with a deed. Those in DEEDS change the story, while those in WAYS_BACK delete
 * something and restore it within the same step. A deed takes its choices from the dice, and many
 * return without a change when what they need isn't there. Some pick a chapter without a check, so
 * the book must have one. settle prepares a chapter, answers its records, adds new ones that don't
 * clash and hands the changeset back to the book.
 */
import { isRecord } from '../../../../shared/json.ts'
import type { AssetType } from '../../../../shared/story/index.ts'
import {
  createOutlineNode,
  deleteOutlineNode,
  deleteProject,
  listChapterRecovery,
  restoreProject,
  restoreVolumePackage,
  updateChapter,
  captureVolumeRecovery,
  deleteChaptersInTransaction,
} from '../../../novel/index.ts'
import { runInTransaction } from '../../../runtime/index.ts'
import { createAsset, deleteAsset, updateAsset } from '../../assets/index.ts'
import {
  applyAuthorAssetStateEdits,
  readAssetStateProjection,
  recordRelationChange,
  retractRelationRef,
  reviseRelationByRef,
} from '../../ledger/index.ts'
import { createKnowledge, deleteKnowledge, listKnowledge, updateKnowledge } from '../../ledger/knowledge.ts'
import {
  createPlotline,
  deletePlotline,
  findPlotline,
  listPlotlineProposals,
  proposePlotline,
} from '../../plotlines/index.ts'
import { acceptProposalAsNewPlotline, attachProposalToPlotline } from '../../plotlines/proposals.ts'
import { answerAll, type Book } from './book.ts'

/** What chance decides in a history. */
export interface Dice {
  /** Undefined when there is nothing to choose from. */
  pick: <One>(list: readonly One[]) => One | undefined
  /** Once in so many times. */
  once: (times: number) => boolean
}

type Deed = (book: Book, dice: Dice) => void

/**
 * Fixed texts instead of new words, so that the same claim can come up again for other people and
 * in other chapters.
 */
const CLAIMS = ['The king lives', 'The gate is shut', 'Wen has lied', 'The letter is false']

/** What a settlement, the author and the pages do to the story. */
export const DEEDS: Record<string, readonly [weight: number, deed: Deed]> = {
  'a chapter is settled': [14, settle],
  'a chapter is written': [2, (book) => book.addChapter()],
  'a text changes': [
    1,
    (book, { pick, once }) => book.write(pick(book.chapters)!, once(4) ? '' : book.word()),
  ],
  'somebody or something appears': [
    2,
    ({ connection, projectId, env, word }, { pick }) => {
      const type = pick(['character', 'location', 'item', 'event'] as const)!
      createAsset(connection, { projectId, type, name: word() }, {}, env)
    },
  ],
  'an author changes a state': [
    2,
    (book, { pick, once }) => {
      const { connection, projectId, env, word } = book
      const assetId = pick([...book.assets(), ...book.events])
      if (!assetId) return
      // One time in three, or when the asset has no states, nothing known is chosen, and the entry
      // is about "Hat" without a deltaRef. Otherwise it carries the facet and the ref of an
      // existing state.
      const known = once(3)
        ? undefined
        : pick(readAssetStateProjection(connection, projectId, assetId).entries)
      const entry = {
        facet: known?.facet ?? 'Hat',
        value: once(3) ? '' : word(),
        verb: pick(['record', 'revise'] as const)!,
        deltaRef: known?.deltaRef,
      }
      applyAuthorAssetStateEdits(connection, { projectId, assetId, entries: [entry] }, env)
    },
  ],
  'an author says what somebody knows': [
    2,
    (book, { pick, once }) => {
      const knowerAssetId = pick(book.people)
      const learnedChapterId = once(2) ? null : pick(book.chapters)
      const { connection, projectId, env } = book
      const knowledge = { projectId, fact: pick(CLAIMS)!, stance: 'suspects', learnedChapterId } as const
      if (knowerAssetId) createKnowledge(connection, { ...knowledge, knowerAssetId }, env)
    },
  ],
  'an author corrects what somebody knows': [
    2,
    (book, { pick, once }) => {
      const { connection, projectId, env } = book
      const assetId = pick(book.people)
      const entry = assetId && pick(listKnowledge(connection, { assetId, projectId }))
      if (!entry) return
      if (once(3)) return deleteKnowledge(connection, entry.id, env)
      // Fact and chapter are rolled apart, and a field that isn't chosen is left out altogether.
      // With both left out the update carries the id alone. For the chapter, null is itself one of
      // the picks.
      const fact = once(2) ? { fact: pick(CLAIMS)! } : {}
      const place = once(2) ? { learnedChapterId: pick([null, ...book.chapters])! } : {}
      updateKnowledge(connection, { id: entry.id, ...fact, ...place }, env)
    },
  ],
  'an author relates two': [
    2,
    (book, { pick, once }) => {
      // An event can be the source here but not the target. Both picks can fall on the same asset,
      // and then nothing is related.
      const sourceAssetId = pick([...book.assets(), ...book.events])
      const targetAssetId = pick(book.assets())
      if (!sourceAssetId || !targetAssetId || sourceAssetId === targetAssetId) return
      const sourceChapterId = once(2) ? null : pick(book.chapters)
      const relation = { sourceAssetId, targetAssetId, relationType: 'knows', description: book.word() }
      recordRelationChange(
        book.connection,
        book.projectId,
        { action: 'set', ...relation, sourceChapterId },
        book.env,
      )
    },
  ],
  'an author changes a relation': [
    2,
    (book, { pick, once }) => {
      const { connection, projectId, env } = book
      // The fixed order lets the same roll find the same relation again.
      const query = 'SELECT DISTINCT relation_ref FROM asset_relation_current WHERE project_id = ? ORDER BY 1'
      const relationRef = pick(book.find(query, projectId))
      if (!relationRef) return
      // One in three is retracted, and the remaining two thirds are split in half between revising
      // and clearing, so each way gets a third. Of the three, clearing alone is given a chapter,
      // or null.
      if (once(3)) return retractRelationRef(connection, projectId, relationRef, env)
      if (once(2)) reviseRelationByRef(connection, projectId, relationRef, { description: book.word() }, env)
      else {
        const sourceChapterId = pick([null, ...book.chapters])
        recordRelationChange(connection, projectId, { action: 'clear', relationRef, sourceChapterId }, env)
      }
    },
  ],
  'somebody turns out to be something else': [
    1,
    (book, { pick }) => {
      // Events are in the list and among the types, so a person can become an event and an event a
      // person. The new type can also equal the old one.
      const id = pick([...book.assets(), ...book.events])
      const type = pick<AssetType>(['character', 'location', 'event'])
      if (id) updateAsset(book.connection, { id, type }, book.env)
    },
  ],
  'somebody leaves for another novel': [
    1,
    (book, { pick }) => {
      const id = pick(book.assets())
      const { projectId: leaveProjectId, otherProjectId: linkedProjectId } = book
      const move = { leaveProjectId, linkedProjectId, linkType: 'owned' } as const
      if (id) updateAsset(book.connection, { id, ...move }, book.env)
    },
  ],
  'somebody comes back from there': [
    1,
    (book, { pick }) => {
      const query = 'SELECT id FROM assets WHERE project_id = ? AND deleted_at IS NULL ORDER BY created_at'
      const id = pick(book.find(query, book.otherProjectId))
      const move = { linkedProjectId: book.projectId, linkType: 'linked', scope: 'global' } as const
      if (id) updateAsset(book.connection, { id, ...move }, book.env)
    },
  ],
  'an author deletes somebody': [
    1,
    (book, { pick }) => {
      const id = pick([...book.assets(), ...book.events])
      if (id) deleteAsset(book.connection, id, book.env)
    },
  ],
  'a plotline begins or is deleted': [
    2,
    (book, { pick, once }) => {
      const { connection, projectId, env } = book
      // When there is no plotline to delete, pick gives undefined and a new one is created
      // instead. The version for the deletion is read right before it, from the plotline as it
      // stands.
      const old = once(3) ? pick(book.plotlines) : undefined
      if (old) deletePlotline(connection, old, findPlotline(connection, old)!.version, env)
      else createPlotline(connection, { projectId, name: book.word() }, env)
    },
  ],
  'the assistant proposes a plotline': [
    1,
    (book, { pick }) => {
      const { connection, projectId, env, word } = book
      // Each chapter is prepared to learn whether it has text, since a proposal is made from a
      // chapter with text alone.
      const sourceChapterId = pick(book.chapters.filter((id) => book.prepare(id).bodyChars))
      if (!sourceChapterId) return
      proposePlotline(
        connection,
        { projectId, sourceChapterId, suggestedName: word(), entrySummary: word() },
        env,
      )
    },
  ],
  'an author takes a proposed plotline': [
    1,
    (book, { pick, once }) => {
      const { connection, projectId, env } = book
      // Proposals without the order index of a source chapter are left out.
      const open = listPlotlineProposals(connection, projectId).filter(
        ({ sourceChapterOrderIndex }) => sourceChapterOrderIndex !== null,
      )
      const proposal = pick(open)
      // A roll for an existing plotline finds none while the novel has none; the proposal then
      // becomes a new plotline.
      const plotlineId = once(2) ? pick(book.plotlines) : undefined
      if (!proposal) return
      if (plotlineId) attachProposalToPlotline(connection, proposal.id, plotlineId, env)
      else acceptProposalAsNewPlotline(connection, proposal.id, env)
    },
  ],
  'a chapter moves to a volume': [
    1,
    (book, { pick, once }) => {
      const { connection, projectId, env, word } = book
      // Half of the time a new volume is made for the chapter. The deed that sends a volume
      // through the trash needs at least two of them.
      const volumeId = once(2)
        ? pick(book.volumes)
        : createOutlineNode(connection, { projectId, nodeType: 'volume', title: word() }, env).id
      updateChapter(connection, { id: pick(book.chapters)!, volumeId }, env)
    },
  ],
  'chapters are deleted': [
    1,
    (book, { pick }) => {
      const { chapters } = book
      // Of three or more chapters at most two go, so one remains for the deeds that pick a chapter
      // without a check. Both picks can be the same chapter.
      if (chapters.length > 2) book.deleteChapters([pick(chapters)!, pick(chapters)!])
    },
  ],
  'a chapter comes back': [
    1,
    (book, { pick }) => {
      const copies = listChapterRecovery(book.connection, 0, 50, book.env)
      // Copies tied to the recovery of a volume are passed over, so a chapter comes back here by
      // itself.
      const copy = pick(copies.filter(({ volumeRecoveryId }) => !volumeRecoveryId))
      if (!copy) return
      // The full restore is tried first. An error is answered with a second try just when its
      // details give 'facts' as the reason; any other is thrown on.
      try {
        book.restoreChapter(copy.id)
      } catch (error) {
        // What it speaks of was deleted since: the author is offered its text alone.
        if (!isRecord(error) || !isRecord(error.details) || error.details.reason !== 'facts') throw error
        book.restoreChapter(copy.id, { bodyOnly: true })
      }
    },
  ],
}

/** What leaves the story as it was. */
export const WAYS_BACK: Record<string, readonly [weight: number, deed: Deed]> = {
  'chapters go through the trash': [
    3,
    (book, { pick }) => {
      // Both picks can be the same chapter; the Set keeps it from being restored twice in the loop
      // below.
      const ids = [...new Set([pick(book.chapters)!, pick(book.chapters)!])]
      book.deleteChapters(ids)
      // Two chapters a and b come back as a, b or as b, a, so the story has to be the same
      // whichever is restored first.
      for (const id of pick([ids, ids.toReversed()])!) book.restoreChapter(id)
    },
  ],
  'a volume goes through the trash': [
    2,
    (book, { pick }) => {
      const { connection, env } = book
      const volumeId = pick(book.volumes)
      if (!volumeId || book.volumes.length < 2) return
      const query = 'SELECT id FROM chapters WHERE volume_id = ? AND deleted_at IS NULL ORDER BY order_index'
      // The chapters are listed while they still stand, because the query skips deleted ones.
      const chapters = book.find(query, volumeId)
      // The capture comes before the deletions, while the volume and its chapters are still in
      // place. In one transaction the three steps take hold together or not at all.
      runInTransaction(connection, () => {
        captureVolumeRecovery(connection, volumeId, env)
        deleteChaptersInTransaction(connection, chapters, env)
        deleteOutlineNode(connection, volumeId, env)
      })
      const copy = book.find('SELECT id FROM volume_recovery_packages WHERE source_volume_id = ?', volumeId)
      restoreVolumePackage(connection, copy[0]!, env)
    },
  ],
  'the novel goes through the trash': [
    2,
    ({ connection, projectId, env }, { once }) => {
      deleteProject(connection, { id: projectId, deleteAssociatedAssets: once(2) }, env)
      restoreProject(connection, projectId, env)
    },
  ],
}

/** Each record of a chapter is kept or taken back, and whatever fits is added. */
function settle(book: Book, { pick, once }: Dice): void {
  // word is an arrow function held in a field, so it keeps its book when it is taken out and
  // called alone.
  const { word } = book
  const chapter = book.prepare(pick(book.chapters)!)
  // A chapter without text has its records taken back and gets no new ones.
  if (!chapter.bodyChars)
    return book.settle(
      chapter,
      answerAll(chapter, () => 'retract'),
    )
  const given = answerAll(chapter, () => (once(2) ? 'keep' : 'retract'))
  const add = (section: keyof typeof given, record: object) =>
    given[section].push({ disposition: 'create', ...record })
  const person = pick(book.people)
  const thing = pick(book.assets())
  let tempRef: string | undefined
  // The new event has no id yet, so tempRef stands for it in this changeset; the plotline below
  // can point to it. It stays undefined when no event is added.
  if (thing && once(2)) {
    tempRef = word()
    const links = [{ assetId: thing, role: 'involved' }]
    if (person && once(2)) links.push({ assetId: person, role: 'aware' })
    add('events', { tempRef, name: word(), summary: word(), links })
  }
  const facet = pick(['Place', 'Mood'])!
  // A state that the chapter already has rules out a new one even when it was just answered with
  // 'retract': two items with the same asset and facet in one changeset are refused.
  const hasState = chapter.states.some((state) => state.assetRef === thing && state.facet === facet)
  if (thing && !hasState && once(2)) add('states', { assetRef: thing, facet, action: 'set', value: word() })
  const newClaim = pick(CLAIMS)!
  // Capitals are ignored, so "the king lives" would count as the claim "The king lives".
  const isKnown = chapter.knowledge.some(
    ({ characterRef, claimText }) =>
      characterRef === person && claimText.toLowerCase() === newClaim.toLowerCase(),
  )
  if (person && !isKnown && once(2))
    add('knowledge', {
      characterRef: person,
      newClaim,
      stance: pick(['believes', 'rejects', 'unknown']),
    })
  const eventRef = pick(earlierEvents(book, chapter.orderIndex))
  const hasLearned = chapter.awareness.some(
    (known) => known.characterRef === person && known.eventRef === eventRef,
  )
  if (person && eventRef && !hasLearned && once(2))
    add('awareness', { characterRef: person, eventRef, awareness: pick(['aware', 'unknown']) })
  // Plotlines that the chapter already touches were answered above, so the new effect goes to one
  // of the others.
  const plotlineRef = pick(
    book.plotlines.filter((id) => !chapter.plotlines.some((effect) => effect.plotlineRef === id)),
  )
  if (plotlineRef && !once(3)) {
    // A promise can be paid here if it belongs to the chosen plotline and no chapter has paid it
    // yet.
    const owed = pick(
      chapter.openPromises.filter((open) => open.plotlineRef === plotlineRef && !open.paidByChapterOrder),
    )
    // A new promise falls due two places on: opened in the chapter of order 4, it is due at 6.
    // Events of earlier chapters are given by id, the one added above by its tempRef.
    add('plotlines', {
      plotlineRef,
      meaning: word(),
      newCurrentState: once(2) ? word() : null,
      lifecycleAction: once(5) ? pick(['resolve', 'reopen']) : null,
      opensPromises: once(2) ? [{ description: word(), dueChapterOrder: chapter.orderIndex + 2 }] : [],
      paysOffPromiseRefs: owed ? [owed.promiseRef] : [],
      eventRefs: eventRef && once(2) ? [eventRef] : [],
      eventTempRefs: tempRef && once(2) ? [tempRef] : [],
    })
  }
  book.settle(chapter, { ...given, appearingAssetRefs: person ? [person] : [] })
}

/**
 * The comparison is strict: for order 3 an event told in chapter 2 is found, one told in chapter 3
 * is not. Both joins are inner, so an event without standing details or whose source chapter is
 * deleted drops out.
 */
const earlierEvents = (book: Book, orderIndex: number): string[] =>
  book.find(
    `SELECT assets.id FROM assets JOIN asset_event_details AS told ON told.asset_id = assets.id AND told.deleted_at IS NULL
     JOIN chapters ON chapters.id = told.source_chapter_id AND chapters.deleted_at IS NULL
     WHERE assets.project_id = ? AND assets.deleted_at IS NULL AND assets.type = 'event' AND chapters.order_index < ?
     ORDER BY assets.created_at`,
    book.projectId,
    orderIndex,
  )
