/*
 * Holds the deeds that need more than one database task: editing prose, syncing over a bad line,
 * deleting with a copy in the trash, restarting, and meddling with the cloud. Each entry gets the
 * scene and carries itself out, so it must also see to it that words deleted on purpose end up in
 * history.unwanted, either through History.author and forgetAllOn or by adding them itself. Words
 * that vanish without this count as lost at the end. The second table holds harsher deeds, drawn
 * only in the runs that ask for them.
 */
import { bodyOf, nodesOf, textOfBlock } from '../../../shared/document/index.ts'
import {
  captureVolumeRecovery,
  deleteChaptersInTransaction,
  deleteOutlineNode,
  deleteProject,
  listChapterRecovery,
  listVolumeRecovery,
  purgeProject,
  restoreChapterRecovery,
  restoreProject,
  restoreVolumePackage,
  updateChapter,
} from '../../novel/index.ts'
import type { Connection } from '../../runtime/index.ts'
import { patchAppPreferences } from '../../shell/index.ts'
import { openRowSync, restoreRows } from '../rows/cycle.ts'
import { pullRows } from '../rows/pull.ts'
import { flushMetadataOperations } from '../rows/push.ts'
import { createSyncWorkBudget } from '../runs/budget.ts'
import type { SyncedComputer } from '../synced-computer.ts'
import type { Scene } from './scene.ts'

/** What becomes of the line, call by call. */
const LINES: Record<
  string,
  {
    /**
     * The count is for this method alone within one sync and includes the present call, so the
     * first call has 1. That is how 'only send' lets the first call of a Pull method through and
     * stops the second.
     */
    isOut?: (method: string, calls: number) => boolean
    losesAnswer?: (method: string, calls: number) => boolean
  }
> = {
  sync: {},
  'only hear': { isOut: (method) => method.startsWith('Push') },
  'only send': { isOut: (method, calls) => method.startsWith('Pull') && calls > 1 },
  'send unheard': { losesAnswer: (method) => method.startsWith('Push') },
}

/**
 * Here breaksAfter counts calls of all methods together. Place 30 gives 30 % 12 = 6 for 'lose the
 * line', so six calls pass and the line is out from the seventh on; place 24 gives 0, and not even
 * the first passes.
 */
async function syncOver(line: string, { history, computer }: Scene, breaksAfter = Infinity): Promise<void> {
  const { cloud: switches } = history.cloud.backend
  const calls = new Map<string, number>()
  let all = 0
  const ask = (what: 'isOut' | 'losesAnswer') => (method: string) => {
    calls.set(method, (calls.get(method) ?? 0) + 1)
    all += 1
    return all > breaksAfter || (LINES[line]?.[what]?.(method, calls.get(method)!) ?? false)
  }
  // Only one switch is set, so a call isn't counted by both. A line without losesAnswer breaks
  // through isOut.
  if (LINES[line]?.losesAnswer) switches.losesAnswer = ask('losesAnswer')
  else switches.isOut = ask('isOut')
  // A failed sync is a normal outcome here. It is swallowed so that the lines below still run.
  await history.sync(computer).catch(() => {})
  // The switches belong to the cloud that all computers share, so leaving them set would spoil the
  // next computer's sync.
  switches.isOut = switches.losesAnswer = () => false
  // Whoever sits there tries again at once.
  computer.all('DELETE FROM sync_run_state RETURNING 1')
}

async function changeProse(
  { history, computer, chapter, place, word, hasTexts }: Scene,
  how: 'write' | 'insert' | 'remove',
): Promise<void> {
  // Without its texts at hand a chapter is left alone.
  if (!chapter || !(await hasTexts([chapter]))) return
  await computer.edit(chapter, (editor) => {
    const blocks = nodesOf(bodyOf(editor.doc)).flatMap((node) => (node.kind === 'block' ? [node.block] : []))
    // An empty document would make this place % 0, which is NaN; with the 1 it becomes 0.
    const at = place % Math.max(1, blocks.length)
    const block = blocks[at]
    // With no block to insert into or remove, the deed writes a paragraph instead, whatever was
    // asked.
    if (how === 'write' || !block) return editor.write(word(), at)
    // The offset goes from 0 to 27 in steps of three: place 14 in a chapter of five blocks means
    // block 4, offset 12.
    if (how === 'insert') return editor.insert(at, (place % 10) * 3, word())
    // Prose edits don't pass through History.author, so the words of the block are marked as
    // unwanted here, while its text can still be read.
    for (const [gone] of textOfBlock(block).matchAll(/<\d+>/g)) history.unwanted.add(gone)
    return editor.remove(at)
  })
}

/** Pulls, or pushes, and nothing else: another computer comes in between. */
async function halfACycle(computer: SyncedComputer, half: typeof pullRows | typeof flushMetadataOperations) {
  await half(await openRowSync(computer.session, computer), createSyncWorkBudget()).catch(() => {})
}

export const OTHER_DEEDS: Record<string, [weight: number, live: (scene: Scene) => unknown]> = {
  'write a paragraph': [10, (scene) => changeProse(scene, 'write')],
  'write in a paragraph': [14, (scene) => changeProse(scene, 'insert')],
  'delete a paragraph': [6, (scene) => changeProse(scene, 'remove')],
  'delete a chapter': [
    6,
    async ({ history, computer, chapter, hasTexts }) => {
      if (chapter && (await hasTexts([chapter])))
        await history.author(computer, (db) => deleteChaptersInTransaction(db, [chapter]), true)
    },
  ],
  'delete a volume': [
    2,
    async ({ history, computer, volume, chaptersIn, hasTexts }) => {
      const chapters = volume ? chaptersIn(volume) : []
      // All chapters of the volume must have their texts here, or nothing is deleted.
      if (!volume || !(await hasTexts(chapters))) return
      const remove = (db: Connection) => {
        // The copy is taken while the chapters and the volume still stand. The true given to
        // History.author below then spares the words found in the trash from being marked as
        // unwanted.
        captureVolumeRecovery(db, volume)
        deleteChaptersInTransaction(db, chapters)
        deleteOutlineNode(db, volume)
      }
      await history.author(computer, remove, true)
    },
  ],
  'take a chapter out of the trash': [
    6,
    async ({ history, computer, place }) => {
      const copies = computer.db.read((db) => listChapterRecovery(db))
      // With an empty trash the index is NaN and the copy undefined, so nothing happens.
      const copy = copies[place % copies.length]
      if (copy) await history.author(computer, (db) => restoreChapterRecovery(db, copy.id))
    },
  ],
  'take a volume out of the trash': [
    2,
    async ({ history, computer, place }) => {
      const copies = computer.db.read((db) => listVolumeRecovery(db))
      const copy = copies[place % copies.length]
      if (copy) await history.author(computer, (db) => restoreVolumePackage(db, copy.id))
    },
  ],
  'delete the novel': [
    2,
    async ({ computer, novel, place }) => {
      // This goes past History.author on purpose of the count: no word becomes unwanted, since
      // emptyTrash restores deleted novels before the words are looked for. An even place deletes
      // the associated assets too.
      if (novel)
        await computer.do((db) => deleteProject(db, { id: novel, deleteAssociatedAssets: place % 2 === 0 }))
    },
  ],
  'take the novel out of the trash': [
    5,
    async ({ computer, deletedNovel }) => {
      if (deletedNovel) await computer.do((db) => restoreProject(db, deletedNovel))
    },
  ],
  sync: [20, (scene) => syncOver('sync', scene)],
  'only hear': [5, (scene) => syncOver('only hear', scene)],
  'only send': [5, (scene) => syncOver('only send', scene)],
  'send unheard': [4, (scene) => syncOver('send unheard', scene)],
  'lose the line': [4, (scene) => syncOver('sync', scene, scene.place % 12)],
  'pull rows': [6, ({ computer }) => halfACycle(computer, pullRows)],
  'push rows': [6, ({ computer }) => halfACycle(computer, flushMetadataOperations)],
  disagree: [2, (scene) => disagree(scene)],
  restart: [2, ({ computer }) => computer.restart()],
  'cut the power': [5, ({ history, index }) => history.cutPower(index)],
}

/** All have the chapter, and each goes on in its own words. */
async function disagree({ history, chapter, word }: Scene): Promise<void> {
  if (!chapter) return
  // An iterator that can be gone through only once, which the loop below does.
  const all = history.computers.keys()
  const syncAll = async () => {
    for (const computer of history.computers) await history.sync(computer).catch(() => {})
  }
  await syncAll()
  // Nobody syncs between these changes, so the computers meet in the second round with different
  // titles for the same chapter.
  for (const index of all)
    await history.author(history.turnOf(index), (db) => updateChapter(db, { id: chapter, title: word() }))
  await syncAll()
}

async function deleteForGood({ history, computer, deletedNovel }: Scene): Promise<void> {
  if (!deletedNovel) return
  // Must come before the purge, because it reads the words from this computer's own rows, prose
  // and trash.
  await history.forgetAllOn(computer)
  await purgeProject(computer.db, deletedNovel)
}

/** What is rare in an author's life, and hard on sync. */
export const HARD_DEEDS: typeof OTHER_DEEDS = {
  compact: [4, ({ computer }) => computer.compactTexts().catch(() => {})],
  'begin anew': [1, ({ history: { cloud } }) => cloud.backend.cloud.beginDataset(cloud.userId)],
  'clean up': [2, ({ history: { cloud } }) => cloud.backend.cloud.cleanUp(cloud.userId)],
  'delete the novel for good': [2, (scene) => deleteForGood(scene)],
  'delete the novel for good during a push': [
    2,
    async (scene) => {
      const { rows } = scene.computer.session
      const push = rows.push.bind(rows)
      // The purge falls after the cloud has answered and before the caller gets that answer, so
      // the caller goes on with rows whose novel has just gone.
      rows.push = async (...sent) => {
        const answer = await push(...sent)
        await deleteForGood(scene)
        return answer
      }
      await halfACycle(scene.computer, flushMetadataOperations)
      // Without this, later pushes of the session would run the deletion again.
      rows.push = push
    },
  ],
  'switch sync': [
    3,
    ({ computer, place }) =>
      computer.do((db) => patchAppPreferences(db, { cloudSyncEnabled: place % 2 === 0 })),
  ],
  'bring all back': [
    2,
    async ({ computer }) => {
      // The two failures are caught apart, so the texts are still fetched when the rows could not
      // be restored.
      await restoreRows(computer.session, computer).catch(() => {})
      await computer.texts.fetchAll(computer.session).catch(() => {})
    },
  ],
  leave: [1, ({ history, index }) => history.replace(index)],
}
