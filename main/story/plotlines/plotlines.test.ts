/*
 * Checks plotlines, their effects, promises, proposals and asset links against a story built anew
 * for each test. Short helpers write through the ordinary functions, and the tests then read the
 * derived results at several chapters. Two kinds of place occur: endOfNumber takes in the chapter
 * it names, while the bound given to open leaves it out. The helpers rely on the variables that
 * beforeEach fills, so they can be called only inside a test.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  MAX_PLOTLINE_MEANING_CHARS,
  MAX_PLOTLINE_STATE_CHARS,
  type UpdatePlotlineInput,
} from '../../../shared/story/index.ts'
import {
  createChapter,
  createOutlineNode,
  createProject,
  listChapterRecovery,
  placeOfNumber,
  restoreChapterRecovery,
} from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { updateAsset } from '../assets/index.ts'
import { endOfNumber, StoryOnPaper } from '../story-on-paper.ts'
import {
  createPlotline,
  deletePlotline,
  linkPlotlineAsset,
  listActivePlotlinesFromEffects,
  listChapterPlotlineEffects,
  listDuePromisesForProject,
  listForeshadowLensFromEffects,
  listOpenPromisesAtAnchor,
  listPendingPlotlineProposals,
  listPlotlineAssetLinksForProject,
  listPlotlinesForAsset,
  listPlotlinesWithEffectState,
  openPlotlinePromise,
  proposePlotline,
  readPlotlineEffectTimelineAtAnchor,
  readPlotlinePromise,
  recordPlotlineEffect,
  retractPlotlineEffect,
  revisePlotlinePromise,
  setEffectPayoffs,
  unlinkPlotlineAsset,
  updatePlotline,
} from './index.ts'
import { listPlotlinesWithMarks } from './marks.ts'
import {
  acceptProposalAsNewPlotline,
  attachProposalToPlotline,
  discardPlotlineProposal,
} from './proposals.ts'

let story: StoryOnPaper
let connection: Connection
let projectId: string
/** By their place in the book; the first is not there. */
let chapters: string[]
beforeEach(() => {
  story = new StoryOnPaper()
  ;({ connection, projectId } = story)
  // The empty string at index 0 makes index and chapter number agree: chapters[1] is the first of
  // nine.
  chapters = ['', ...Array.from({ length: 9 }, () => story.chapter())]
})

const plotline = (name: string, given = {}) => createPlotline(connection, { projectId, name, ...given })
/**
 * The given fields come last, so a test can replace the default meaning. Without further fields
 * this is an effect that changes neither state nor lifecycle.
 */
const move = (plotlineId: string, order: number, given = {}) =>
  recordPlotlineEffect(connection, projectId, {
    plotlineId,
    sourceChapterId: chapters[order]!,
    meaning: 'It moves.',
    ...given,
  })
/**
 * Returns just the id, which is what pay and the revising functions take. Without a date the
 * promise can fall due only when its line is resolved.
 */
const promise = (
  effect: { id: string; plotlineId: string },
  description: string,
  dueChapterOrder?: number,
) => {
  const made = { plotlineId: effect.plotlineId, openedEffectId: effect.id, description, dueChapterOrder }
  return openPlotlinePromise(connection, projectId, made, story.env).id
}
const pay = (effect: { id: string }, ...promises: string[]) =>
  setEffectPayoffs(connection, projectId, effect.id, promises)
/**
 * The bound is exclusive: open(5) shows what is owed before chapter 5 has done anything.
 */
const open = (before: number, options = {}) =>
  listOpenPromisesAtAnchor(connection, projectId, placeOfNumber(before), options).map(
    ({ description }) => description,
  )

test('a plotline stands where the chapters up to here have brought it', () => {
  const { id } = plotline('Feud')
  // The higher priority puts this line first in the list, which the destructuring below depends
  // on.
  plotline('Heir', { priority: 2 })
  move(id, 2, { newCurrentState: ' open war ' })
  // Counts as an entry but leaves state and lifecycle as they were.
  move(id, 4)
  move(id, 5, { lifecycleAction: 'resolve', newCurrentState: 'peace' })
  move(id, 6)
  move(id, 8, { lifecycleAction: 'reopen' })
  const stands = (anchor: number) => {
    const [heir, feud] = listPlotlinesWithEffectState(connection, projectId, endOfNumber(anchor))
    // The line that nothing moves is checked at each anchor too, so effects of one line cannot
    // leak into another unnoticed.
    expect(heir).toMatchObject({ name: 'Heir', lifecycleStatus: 'planned', lastEntryChapter: null })
    return [feud!.lifecycleStatus, feud!.currentState, feud!.entryCount, feud!.stalledChapters]
  }
  // At 3 the last entry was in chapter 2, hence one stalled chapter. At 7 the last entry was in 6,
  // but a resolved line does not stall. At 9 the line has been reopened in 8, keeps its state
  // 'peace' and has stalled for one chapter again.
  expect([1, 3, 5, 7, 9].map(stands)).toEqual([
    ['planned', null, 0, 0],
    ['active', 'open war', 1, 1],
    ['resolved', 'peace', 3, 0],
    ['resolved', 'peace', 4, 0],
    ['active', 'peace', 5, 1],
  ])
  // At chapter 3 the other line is still planned and so is not among the active ones.
  expect(listActivePlotlinesFromEffects(connection, projectId, endOfNumber(3))).toHaveLength(1)
  const { version } = listPlotlinesWithEffectState(connection, projectId, endOfNumber(9))[1]!
  updatePlotline(connection, { id, expectedVersion: version, abandoned: true })
  // Abandoning is not tied to a chapter: it shows even at an anchor before the later effects, and
  // it ends the stalling.
  expect(stands(3)).toEqual(['abandoned', 'open war', 1, 0])
})

test('a promise is open until the chapter that pays it, and again when that chapter is gone', () => {
  const { id } = plotline('Feud')
  const made = move(id, 1)
  const ring = promise(made, 'The ring')
  promise(made, 'The letter')
  // The id 'none' belongs to no promise; it is passed over without an error.
  pay(move(id, 5, { meaning: 'She finds it.' }), ring, 'none')
  // Before chapter 1 nothing is planted, before 5 both promises are open, and before 6 the ring
  // has been paid.
  expect([open(1), open(5), open(6)]).toEqual([[], ['The ring', 'The letter'], ['The letter']])
  // With the payments of chapter 5 left out, the ring is missing although it is still open at that
  // bound.
  expect(open(5, { excludePaidByChapterId: chapters[5] })).toEqual(['The letter'])
  // A limit of 0 is raised to one, and the first promise made is the one kept.
  expect(open(5, { limit: 0 })).toEqual(['The ring'])
  // The timeline reports the ring as paid even at chapter 2, unlike the open list: its paid flag
  // does not depend on the anchor.
  const [first] = readPlotlineEffectTimelineAtAnchor(connection, projectId, id, endOfNumber(2))
  expect(first!.opensPromises.map(({ description, paid }) => [description, paid])).toEqual([
    ['The ring', true],
    ['The letter', false],
  ])
  // Without its paying chapter the promise is owed again.
  story.deleteChapter(chapters[5]!)
  expect(open(9)).toEqual(['The ring', 'The letter'])
  expect(
    readPlotlineEffectTimelineAtAnchor(connection, projectId, id, endOfNumber(2))[0]!.opensPromises[0]!.paid,
  ).toBe(false)
  // Without the planting chapter there was no promise, so both vanish rather than stay open.
  story.deleteChapter(chapters[1]!)
  expect(open(9)).toEqual([])
})

test('a promise is due when its chapter has passed, or its line is over', () => {
  const [feud, heir] = [plotline('Feud'), plotline('Heir')]
  // One promise has a date and no resolution, the other a resolution and no date, so each reason
  // is seen by itself.
  const late = promise(move(feud.id, 1), 'The ring', 7)
  promise(move(heir.id, 2), 'The crown')
  move(heir.id, 4, { lifecycleAction: 'resolve' })
  const due = (anchor: number) =>
    listDuePromisesForProject(connection, projectId, endOfNumber(anchor)).map(({ reason }) => reason)
  // The crown falls due in chapter 4, where its line is resolved, and the ring in 7, its own date.
  // At 7 the ring comes first because it was planted earlier.
  expect([3, 4, 6, 7].map(due)).toEqual([
    [],
    ['line_resolved_unpaid'],
    ['line_resolved_unpaid'],
    ['horizon_passed', 'line_resolved_unpaid'],
  ])
  // Removing the date takes away the only reason the ring was late.
  revisePlotlinePromise(connection, projectId, late, { dueChapterOrder: null })
  // The version from creation is still valid, as recording effects and promises does not raise it.
  updatePlotline(connection, { id: heir.id, expectedVersion: heir.version, abandoned: true })
  expect(due(9)).toEqual([])
})

test('a promise whose date lies before it, since a volume came in front, is not late', () => {
  const { id } = plotline('Feud')
  promise(move(id, 1), 'The ring', 3)
  // The negative order index places this volume ahead of the existing chapters.
  const volume = { projectId, nodeType: 'volume', title: 'Before', orderIndex: -1 } as const
  const { id: volumeId } = createOutlineNode(connection, volume)
  // Three new chapters push the planting chapter from 1 to 4, while the stored date remains 3.
  for (let count = 0; count < 3; count++) createChapter(connection, { projectId, volumeId })
  // Taken as it stands, 3 would have passed at anchor 5; since it precedes the planting in 4, it
  // counts as no date.
  expect(listDuePromisesForProject(connection, projectId, endOfNumber(5))).toEqual([])
  const [effect] = readPlotlineEffectTimelineAtAnchor(connection, projectId, id, endOfNumber(5))
  expect(effect!.opensPromises).toMatchObject([{ plantedChapterOrder: 4, dueChapterOrder: null }])
})

test('the lens shows what keeps the reader waiting, the overdue first', () => {
  // The spaces and the capital letter check that tags are normalised before they are compared.
  plotline('Silent', { tags: [' Foreshadowing '] })
  plotline('Ordinary')
  const lines = ['Late', 'Moving', 'Over', 'Gone'].map((name) => plotline(name, { tags: ['伏笔'] }))
  const [late, moving, over, gone] = lines as [(typeof lines)[0], ...typeof lines]
  promise(move(late.id, 1), 'The ring', 3)
  move(moving!.id, 2, { newCurrentState: 'near' })
  move(over!.id, 2, { lifecycleAction: 'resolve' })
  // A new line has version 1, so this update goes through and the line must be missing from the
  // lens.
  updatePlotline(connection, { id: gone!.id, expectedVersion: 1, abandoned: true })
  const lens = (anchor: number) =>
    listForeshadowLensFromEffects(connection, projectId, endOfNumber(anchor)).map((row) => [
      row.name,
      row.foreshadowStatus,
    ])
  // Neither the line without tag or promise nor the abandoned one appears. The rest come in the
  // order of their statuses, with the resolved line last.
  expect(lens(4)).toEqual([
    ['Late', 'overdue'],
    ['Moving', 'advancing'],
    ['Silent', 'planned'],
    ['Over', 'resolved'],
  ])
  // At chapter 1 the moves of chapter 2 have not happened, so those lines are still planned. The
  // ring is planted but not yet due. Turning the rows into an object leaves their order unchecked
  // here.
  expect(Object.fromEntries(lens(1))).toEqual({
    Late: 'planted',
    Moving: 'planned',
    Silent: 'planned',
    Over: 'planned',
  })
})

test('of what is equally urgent, the lens shows first what is due first, and then what is oldest', () => {
  // These three have no tags and enter the lens through their promises alone. The later date is
  // created first, so age cannot produce the expected order.
  const { id: lateId } = plotline('Due late')
  const { id: soonId } = plotline('Due soon')
  const { id: openId } = plotline('Due at some time')
  promise(move(openId, 1), 'The ring')
  promise(move(lateId, 1), 'The letter', 8)
  promise(move(soonId, 1), 'The crown', 5)
  // Lines made in one go may share a creation time; the numbers in their names then settle the
  // order. They follow the planted lines because 'planned' ranks lower.
  const names = Array.from({ length: 9 }, (_, index) => `Planned ${index}`)
  for (const name of names) plotline(name, { tags: ['foreshadowing'] })
  expect(
    listForeshadowLensFromEffects(connection, projectId, endOfNumber(1)).map(({ name }) => name),
  ).toEqual(['Due soon', 'Due late', 'Due at some time', ...names])
})

test('a chapter has one effect on a line; taken back, its promises go and its debts return', () => {
  const { id } = plotline('Feud')
  const ring = promise(move(id, 1), 'The ring')
  // References are trimmed, repeats and blanks are dropped, and the first order is kept: four
  // become two.
  const first = move(id, 3, { eventRefs: [' fire', 'fire', '', 'feast'] })
  // A second record for the same line and chapter overwrites the first under the same id. What it
  // leaves out is cleared, here the event references, and a state that is too long is cut to the
  // limit.
  const again = move(id, 3, {
    newCurrentState: 'x'.repeat(MAX_PLOTLINE_STATE_CHARS + 1),
    supportingQuote: ' ',
  })
  expect([first.eventRefs, again.id, again.eventRefs]).toEqual([['fire', 'feast'], first.id, []])
  expect(again.newCurrentState).toHaveLength(MAX_PLOTLINE_STATE_CHARS)
  // The effect now both pays an old promise and opens a new one, so that taking it back has two
  // things to undo.
  pay(again, ring)
  const letter = promise(again, 'The letter')
  retractPlotlineEffect(connection, projectId, again.id)
  expect(readPlotlinePromise(connection, projectId, ring)?.paidOffEffectId).toBeNull()
  expect(readPlotlinePromise(connection, projectId, letter)).toBeNull()
  expect(listChapterPlotlineEffects(connection, projectId, chapters[3]!)).toEqual([])
  // Recording the effect anew revives the retracted row instead of making another, hence the same
  // id.
  expect(move(id, 3).id).toBe(first.id)
  expect(open(9)).toEqual(['The ring'])
  // The entries are chapter 1, chapter 3, its overwriting, the retraction and the revival. Paying
  // and promising add nothing to this table's outbox.
  expect(story.outbox('plotline_effects')).toEqual(['create', 'create', 'update', 'delete', 'restore'])
  // Thirteen references are one more than allowed, and they are refused rather than cut.
  const refs = Array.from({ length: 13 }, (_, index) => `e${index}`)
  expect(() => move(id, 4, { eventRefs: refs })).toThrow('一条情节线效果最多引用 12 个事件。')
  expect(() => move(id, 4, { meaning: 'x'.repeat(MAX_PLOTLINE_MEANING_CHARS + 1) })).toThrow(
    '情节线效果的 meaning过长',
  )
  expect(() => move('none', 4)).toThrow('Plotline does not exist in the project: none')
})

test('a plotline keeps all that its author says of it', () => {
  const end = createOutlineNode(connection, { projectId, title: 'End', nodeType: 'volume' }).id
  // Required together with satisfies makes this list complete: a field added to the update input
  // stops the test from compiling until it is named here.
  const said = {
    name: 'Feud',
    priority: 2,
    tags: ['old'],
    intentSummary: 'Two families.',
    expectedResolutionOutlineNodeId: end,
    revealNotBeforeOutlineNodeId: end,
    agentGuidance: 'Slowly.',
    abandoned: true,
  } satisfies Omit<Required<UpdatePlotlineInput>, 'id' | 'expectedVersion'>
  const { id, version } = plotline('Quarrel')
  const saved = updatePlotline(connection, { id, expectedVersion: version, ...said })
  expect(saved).toMatchObject({ plotline: said })
})

test('nobody writes over a plotline that changed under their hands', () => {
  const node = (project: string) =>
    createOutlineNode(connection, { projectId: project, title: 'End', nodeType: 'volume' }).id
  // On creation the name and tags are trimmed, an empty tag is dropped and a blank summary is
  // stored as null.
  const line = plotline(' Feud ', { tags: [' old ', ''], intentSummary: ' ' })
  expect(line).toMatchObject({ name: 'Feud', tags: ['old'], intentSummary: null, priority: 0, version: 1 })
  // A blank name in an update leaves the old one in place, while the rest of the change is
  // applied.
  const change = {
    id: line.id,
    expectedVersion: 1,
    name: ' ',
    expectedResolutionOutlineNodeId: node(projectId),
  }
  const applied = updatePlotline(connection, change)
  expect(applied).toMatchObject({ status: 'applied', plotline: { name: 'Feud', version: 2 } })
  // The very same change now carries a stale version, so it is turned down and the current line is
  // returned with version 2.
  expect(updatePlotline(connection, change)).toMatchObject({ status: 'conflict', current: { version: 2 } })
  expect(deletePlotline(connection, line.id, 1)).toMatchObject({ status: 'conflict' })
  // This node exists, but in another project, so it must be refused for a different reason than a
  // missing one.
  const foreign = node(createProject(connection, { title: 'Ebb' }).id)
  // Returns a function, because toThrow has to make the call itself. The version is the current
  // one, so the refusal comes from the node.
  const anchorAt = (id: string) => () =>
    updatePlotline(connection, { id: line.id, expectedVersion: 2, revealNotBeforeOutlineNodeId: id })
  expect(anchorAt(foreign)).toThrow('大纲节点不属于当前作品。')
  expect(anchorAt('none')).toThrow('大纲节点不存在或已删除：none')
  expect(() => plotline(' ')).toThrow('情节线名称 name 不能为空。')
})

test('a deleted line leaves no debts of its own, and gives back what it paid for others', () => {
  const [feud, heir] = [plotline('Feud'), plotline('Heir')]
  story.asset('Ada')
  linkPlotlineAsset(connection, feud.id, 'Ada')
  // One line owes the ring; the other pays it in chapter 3 and owes the letter there.
  const ring = promise(move(heir.id, 1), 'The ring')
  const effect = move(feud.id, 3)
  promise(effect, 'The letter')
  pay(effect, ring)
  expect(deletePlotline(connection, feud.id, feud.version)).toEqual({ status: 'applied' })
  // The ring is open again since its payment went with the deleted line, and the letter went along
  // with that line.
  expect(open(9)).toEqual(['The ring'])
  expect(listPlotlinesForAsset(connection, 'Ada')).toEqual([])
  expect(story.outbox('plotline_asset_links')).toEqual(['create', 'delete'])
  // Deleting a line that is already gone succeeds whatever version is given, so a repeated request
  // does no harm.
  expect(deletePlotline(connection, feud.id, 99)).toEqual({ status: 'applied' })
})

test('assets of the novel take part in a line; events do so through the chapters', () => {
  const { id } = plotline('Feud')
  story.asset('Ada')
  story.asset('fire', 'event')
  // Made with null in place of a project, to be refused by the last check.
  story.asset('Stranger', 'character', null)
  const link = (asset: string, role?: string) => linkPlotlineAsset(connection, id, asset, role)
  link('Ada')
  // The second link changes the role of the first instead of adding a row, and the role is
  // trimmed.
  link('Ada', ' victim ')
  expect(listPlotlineAssetLinksForProject(connection, projectId)).toMatchObject([
    { assetName: 'Ada', linkRole: 'victim' },
  ])
  unlinkPlotlineAsset(connection, id, 'Ada')
  // Unlinking again is silent: the outbox below holds a single 'delete'.
  unlinkPlotlineAsset(connection, id, 'Ada')
  link('Ada')
  expect(story.outbox('plotline_asset_links')).toEqual(['create', 'update', 'delete', 'restore'])
  expect(() => link('fire')).toThrow('事件资产不通过资产链接挂到情节线')
  expect(() => link('Stranger')).toThrow('资产与情节线不在同一作品。')
})

test('who has left the novel takes part in none of its lines, until they come back', () => {
  const { id } = plotline('Feud')
  const otherId = createProject(connection, { title: 'Ebb' }).id
  story.asset('Ada')
  linkPlotlineAsset(connection, id, 'Ada')
  // Moves the asset between projects and counts its links from both sides, by project and by
  // asset.
  const moveAda = (from: string, to: string) => {
    updateAsset(connection, { id: 'Ada', leaveProjectId: from, linkedProjectId: to })
    const among = listPlotlineAssetLinksForProject(connection, projectId)
    return [among.length, listPlotlinesForAsset(connection, 'Ada').length]
  }
  // The elements are evaluated in order, so the asset leaves first and then returns. Its link
  // comes back without being made again.
  expect([moveAda(projectId, otherId), moveAda(otherId, projectId)]).toEqual([
    [0, 0],
    [1, 1],
  ])
})

test('a plotline that was found in a chapter becomes what its author decides, once', () => {
  const propose = (suggestedName: string, entrySummary = 'Mei asks who took it.') =>
    proposePlotline(connection, { projectId, sourceChapterId: chapters[2]!, suggestedName, entrySummary })
  const { proposalId } = propose('The letter')
  // Names are matched without regard to case or surrounding spaces, so this finds the earlier
  // proposal.
  expect(propose(' the Letter ').proposalId).toBe(proposalId)
  const decision = acceptProposalAsNewPlotline(connection, proposalId)
  const { plotlineId } = decision as { plotlineId: string }
  expect(listPlotlinesWithEffectState(connection, projectId, endOfNumber(9))).toMatchObject([
    { id: plotlineId, name: 'The letter', lifecycleStatus: 'active' },
  ])
  // A proposal can be accepted once; a second line is not made from it.
  expect(acceptProposalAsNewPlotline(connection, proposalId)).toEqual({ status: 'gone' })
  // A name already decided on is not proposed afresh: the old proposal comes back, marked as
  // decided.
  expect(propose('The letter')).toMatchObject({ proposalId, isDecided: true })

  // Overwrites the line's effect in chapter 2, to give the proposal attached next something to
  // join.
  move(plotlineId, 2, { meaning: 'It is found.', lifecycleAction: 'resolve', newCurrentState: 'Found' })
  const other = propose('The thief')
  attachProposalToPlotline(connection, other.proposalId, plotlineId)
  // Attaching adds the summary on a new line of the meaning and leaves the lifecycle action and
  // state alone.
  expect(listChapterPlotlineEffects(connection, projectId, chapters[2]!)).toMatchObject([
    { meaning: 'It is found.\nMei asks who took it.', lifecycleAction: 'resolve', newCurrentState: 'Found' },
  ])
  const long = propose('The quay', 'x'.repeat(290))
  attachProposalToPlotline(connection, long.proposalId, plotlineId)
  const [{ meaning } = { meaning: '' }] = listChapterPlotlineEffects(connection, projectId, chapters[2]!)
  // The long summary is appended whole: 35 characters for the two earlier lines with their breaks,
  // plus 290, make 325.
  expect(meaning).toHaveLength('It is found.\nMei asks who took it.\n'.length + 290)
  const third = propose('The thirteenth')
  // After the failed attachment the proposal must still be pending, which the next check shows.
  expect(() => attachProposalToPlotline(connection, third.proposalId, 'nowhere')).toThrow()
  expect(listPendingPlotlineProposals(connection, projectId)).toEqual(['The thirteenth'])
  expect([1, 2].map(() => discardPlotlineProposal(connection, third.proposalId).status)).toEqual([
    'discarded',
    'gone',
  ])
})

test('what was found in a chapter is not found anew once the chapter is back from the trash', () => {
  const found = { projectId, suggestedName: 'The letter', entrySummary: 'Mei asks who took it.' }
  const { proposalId } = proposePlotline(connection, { ...found, sourceChapterId: chapters[2]! })
  discardPlotlineProposal(connection, proposalId)
  story.deleteChapter(chapters[2]!)
  // The chapter id is taken from the result of the restore, so the test does not presume that it
  // stayed the same.
  const { chapterId } = restoreChapterRecovery(connection, listChapterRecovery(connection)[0]!.id)
  const again = proposePlotline(connection, { ...found, sourceChapterId: chapterId })
  // The earlier decision outlives deletion and recovery of the chapter, so the discarded find does
  // not return as new.
  expect(again).toMatchObject({ proposalId, isDecided: true })
})

test('a plotline has a mark for each chapter that moved it, by the weightiest thing that happens there', () => {
  const { id } = plotline('Feud')
  const owed = promise(move(id, 1), 'Who began it')
  move(id, 2, { newCurrentState: 'open war' })
  move(id, 3)
  // This effect sets a state and pays a promise at once; the payment is what must show.
  pay(move(id, 4, { newCurrentState: 'peace' }), owed)
  move(id, 5, { lifecycleAction: 'resolve' })
  const marksAt = (order: number) =>
    listPlotlinesWithMarks(connection, projectId, endOfNumber(order))[0]?.marks
  // Chapter 1 opens a promise, 2 changes the state, 3 does neither, 4 pays and 5 resolves; the
  // index plus one is the chapter number.
  expect(marksAt(5)).toEqual(
    ['setup', 'advance', 'touch', 'payoff', 'resolve'].map((kind, index) => ({
      chapterOrder: index + 1,
      kind,
    })),
  )
  // Seen from chapter 1, the effects of later chapters leave no mark.
  expect(marksAt(1)).toHaveLength(1)
})
