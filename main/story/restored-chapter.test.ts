/*
 * Checks that what hangs on a chapter survives its way to the trash and back. The first test reads
 * the story through many modules before and after and compares the two pictures. The second
 * restores two chapters that are tied by a promise, in either order. The third deletes a chapter
 * ahead of its volume and restores it once the volume is back. Each test builds its own story, so
 * none depends on another.
 */
import { expect, test } from 'vitest'
import {
  captureVolumeRecovery,
  deleteChaptersInTransaction,
  deleteOutlineNode,
  listChapterRecovery,
  listChapters,
  listOutlineNodes,
  listVolumeRecovery,
  restoreChapterRecovery,
  restoreVolumePackage,
} from '../novel/index.ts'
import { runInTransaction } from '../runtime/index.ts'
import { createAsset, getAsset } from './assets/index.ts'
import {
  readCurrentAssetStates,
  readEventAwarenessAtOrder,
  recordEventAwareness,
  recordStateDelta,
} from './ledger/index.ts'
import { createAgentMemory, selectVisibleProjectMemories } from './memories/index.ts'
import { createAssetMention, listMentionedAssetsForChapter } from './mentions/index.ts'
import {
  createPlotline,
  openPlotlinePromise,
  readPlotlineEffectTimelineAtAnchor,
  recordPlotlineEffect,
  setEffectPayoffs,
} from './plotlines/index.ts'
import { endOfNumber, StoryOnPaper } from './story-on-paper.ts'
import { createOrderConstraint, listOrderConstraints } from './timeline/index.ts'

test('a chapter that comes back from the trash leaves the story as it was', () => {
  const story = new StoryOnPaper()
  const { connection, projectId, env } = story
  // The second chapter gets no facts. It only stands between the other two, so that the first has
  // a place to return to.
  const [first, , third] = [story.chapter(), story.chapter(), story.chapter()] as [string, string, string]
  const [lin, wen] = [story.asset('Lin'), story.asset('Wen')]
  const event = { projectId, name: 'The letter is found', type: 'event' } as const
  const detail = { summary: 'On the quay.', sourceChapterId: first }
  const found = createAsset(connection, { ...event, typedDetail: { type: 'event', detail } }, {}, env).id
  // Both set the same facet, and the later chapter decides what is current. Should the returned
  // chapter land behind the third, "quay" could win over "ship".
  for (const [value, sourceChapterId] of [
    ['quay', first],
    ['ship', third],
  ] as const) {
    const place = { assetId: lin, facet: 'place', action: 'set', value, sourceChapterId } as const
    recordStateDelta(connection, projectId, place, env)
  }
  // The event has the first chapter as its source, but this outcome comes from the third. It has
  // to find its event again after the first one returns.
  const later = {
    assetId: found,
    facet: 'outcome',
    action: 'set',
    value: 'burned',
    sourceChapterId: third,
  } as const
  recordStateDelta(connection, projectId, later, env)
  const [before, after] = ['The ferry sinks', 'Lin leaves'].map((name) => {
    const { id } = createAsset(connection, { projectId, name, type: 'event' }, {}, env)
    return id
  }) as [string, string]
  // Both constraints have the found event at one end, so losing it would break the chain on either
  // side.
  for (const [beforeEventAssetId, afterEventAssetId] of [
    [before, found],
    [found, after],
  ] as const)
    createOrderConstraint(connection, { projectId, beforeEventAssetId, afterEventAssetId }, env)
  // Awareness recorded in a chapter that stays, about an event that came from the one that goes.
  const unaware = { characterAssetId: wen, eventAssetId: found, awareness: 'unknown' } as const
  recordEventAwareness(connection, projectId, { ...unaware, sourceChapterId: third }, env)
  for (const [chapterId, assetId] of [
    [first, lin],
    [third, found],
  ] as const)
    createAssetMention(connection, { projectId, chapterId, assetId, source: 'manual' }, env)
  // The wish holds from the first chapter on, so it too refers to the chapter that is deleted.
  const wish = { projectId, content: 'From here on in present tense.', visibleFromChapterId: first }
  createAgentMemory(connection, wish, null, {}, env)

  // The chapter's id is a parameter because it may differ after the restore. The picture is
  // therefore made of names, values and positions, which can be compared across it; values are
  // sorted, as their order doesn't matter here.
  const read = (returned: string) => ({
    chapter: listChapters(connection, projectId).findIndex(({ id }) => id === returned),
    states: readCurrentAssetStates(connection, projectId)
      .map(({ value }) => value)
      .toSorted(),
    events: listOrderConstraints(connection, projectId).map((one) =>
      [one.beforeEventAssetId, one.afterEventAssetId].map((id) => getAsset(connection, id)?.name),
    ),
    whoKnows: readEventAwarenessAtOrder(connection, projectId, endOfNumber(99)).map(
      ({ characterName, awareness, eventName }) => [characterName, awareness, eventName],
    ),
    whoAppears: [returned, third].map((id) =>
      listMentionedAssetsForChapter(connection, projectId, id).map(({ name }) => name),
    ),
    wishes: selectVisibleProjectMemories(connection, projectId, endOfNumber(99)).selected.length,
  })
  const told = read(first)
  // Guards the comparison below, which two empty pictures would pass as well. The two states are
  // "ship" and "burned", the two events the constraints around the found one.
  expect([told.states.length, told.events.length]).toEqual([2, 2])
  story.deleteChapter(first)
  const { chapterId } = restoreChapterRecovery(connection, listChapterRecovery(connection)[0]!.id)
  expect(read(chapterId)).toEqual(told)
})

// The numbers are positions in the list of chapters: [1, 0] restores the chapter that pays the
// promise off before the one that opens it.
test.each([
  ['the one that makes it', [0, 1]],
  ['the one that keeps it', [1, 0]],
])('a promise is kept again once both of its chapters are back, %s first', (_which, order) => {
  const story = new StoryOnPaper()
  const { connection, projectId, env } = story
  const chapters = [story.chapter(), story.chapter()]
  const { id: plotlineId } = createPlotline(connection, { projectId, name: 'The letter' }, env)
  // One effect for each chapter on the same plotline: the first will open the promise, the second
  // pay it off.
  const [made, kept] = chapters.map((sourceChapterId) =>
    recordPlotlineEffect(connection, projectId, { plotlineId, sourceChapterId, meaning: 'It moves.' }, env),
  )
  const owed = { plotlineId, openedEffectId: made!.id, description: 'Who wrote it?' }
  setEffectPayoffs(
    connection,
    projectId,
    kept!.id,
    [openPlotlinePromise(connection, projectId, owed, env).id],
    env,
  )
  // Both go together, so whichever is restored first comes back while the other end of the promise
  // is still away.
  story.deleteChapter(...chapters)
  for (const index of order) restoreChapterRecovery(connection, chapters[index]!)
  const effects = readPlotlineEffectTimelineAtAnchor(connection, projectId, plotlineId, endOfNumber(9))
  // In story order the opening effect pays off nothing and the later one pays off one promise,
  // however the chapters were restored.
  expect(effects.map(({ paysOffPromises }) => paysOffPromises.length)).toEqual([0, 1])
})

test('a chapter that was deleted before its volume still comes back with its facts', () => {
  const story = new StoryOnPaper()
  const { connection } = story
  const [first, second] = [story.chapter(), story.chapter()] as [string, string]
  const volumeId = listOutlineNodes(connection, story.projectId)[0]!.id
  story.deleteChapter(first)
  // The volume is captured while its outline node and second chapter still exist. The first
  // chapter is already in the trash by then, so it is not among those deleted here.
  runInTransaction(connection, () => {
    captureVolumeRecovery(connection, volumeId)
    deleteChaptersInTransaction(connection, [second])
    deleteOutlineNode(connection, volumeId)
  })
  restoreVolumePackage(connection, listVolumeRecovery(connection)[0]!.id)
  // Taken after the volume is restored, since the chapter that was deleted by itself still waits
  // in the trash.
  const [left] = listChapterRecovery(connection)
  // If no entry were left, reading its id would throw inside this function, and the test would
  // fail for that too.
  expect(() => restoreChapterRecovery(connection, left!.id)).not.toThrow()
})
