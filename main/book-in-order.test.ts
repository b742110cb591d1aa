/*
 * Takes one novel through its import, the deletion and return of a chapter, a chapter added later,
 * the assistant's list and an export in each format, and expects the same order of titles
 * throughout. The manuscript is put together as plain text when the module loads, then split and
 * imported while the conversation is being prepared; what follows works on that one database.
 * `imported` is the order right after the import and `order` is the same with one title more, and
 * later readings of the titles are held against them. The steps build on each other and can't
 * change places.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { callOf } from '../backend/models/index.ts'
import { EXPORT_FORMATS } from '../shared/novel/index.ts'
import { getNovelContents } from './novel/chapters/novel-contents.ts'
import { runExportJob } from './novel/export/export-job.ts'
import { buildImportedChapter } from './novel/import/chapter-body.ts'
import { splitManuscript } from './novel/import/split-manuscript.ts'
import { importNovel } from './novel/import/write-novel.ts'
import {
  createChapter,
  deleteChaptersInTransaction,
  listChapterRecovery,
  requireChapterDocumentService,
  restoreChapterRecovery,
} from './novel/index.ts'
import { parseReferenceDocument } from './novel/manuscripts/index.ts'
import type { Connection } from './runtime/index.ts'
import {
  applyChapterStorySync,
  chapterStoryChangeset,
  createAsset,
  listTimelineEvents,
  prepareChapterStorySync,
  resolveChapterStorySync,
} from './story/index.ts'
import { ScriptedConversation } from './tools/scripted-conversation.ts'

/**
 * This goes in as the novel's description and not as text of a chapter, so finding it in an
 * exported book means that the description got into it.
 */
const ENDING = 'Anne marries the captain.'

/** Twenty-four chapters in two volumes, set as books of that time were. */
const manuscript = ['Persuasion\n\nby Jane Austen\n']
for (let chapter = 1; chapter <= 24; chapter++) {
  // Chapters 1 and 13 leave 1 when divided by 12, so a volume heading stands before each of the
  // two.
  if (chapter % 12 === 1) manuscript.push(`\nVOLUME ${chapter === 1 ? 'I' : 'II'}\n`)
  const scene = `Of this the ${chapter}th chapter tells, and of nothing that another one does.`
  manuscript.push(`\nChapter ${chapter}\n`, scene, '', 'She had been forced into prudence in her youth.', '')
}

/** As the assistant does it: one thing happens to Anne in each chapter. */
function settle(
  connection: Connection,
  { projectId, anne }: { projectId: string; anne: string },
  chapterId: string,
  event: string,
): void {
  // The chapter is prepared first, the changeset is resolved against that, and only the outcome is
  // applied. All three get the same connection, so the caller's transaction holds them together.
  const settled = { projectId, chapter: prepareChapterStorySync(connection, projectId, chapterId) }
  const events = [
    {
      disposition: 'create',
      tempRef: 'it',
      name: event,
      summary: event,
      links: [{ assetId: anne, role: 'involved' }],
    },
  ]
  const others = { states: [], knowledge: [], awareness: [], plotlines: [] }
  const changeset = chapterStoryChangeset.parse({ events, ...others })
  const settlement = resolveChapterStorySync(connection, settled, changeset, (_kind, _id, name) => name)
  applyChapterStorySync(connection, settled, settlement)
}

test('a book keeps one order, whatever its author does with its chapters and wherever it is read', async () => {
  let projectId = ''
  const talk = await ScriptedConversation.start(async (database) => {
    const source = { format: 'txt', text: manuscript.join('\n') } as const
    const chapters = splitManuscript({ source, language: 'en-US' }).map(buildImportedChapter)
    const novel = { title: 'Persuasion', description: ENDING, language: 'en-US', chapters } as const
    projectId = (await database.writeTransaction((db) => importNovel(db, novel))).projectId
    return { scopeType: 'project', projectId }
  })
  onTestFinished(() => talk.end())
  const { database } = talk
  const tree = () => database.read((db) => getNovelContents(db, { projectId })).volumes
  const titles = () => tree().flatMap(({ chapters }) => chapters.map(({ title }) => title))
  const imported = titles()
  // The 24 numbered chapters come in as 25: the first volume has one besides its twelve.
  expect(tree().map(({ chapters }) => chapters.length)).toEqual([13, 12])

  const [first] = tree()
  // Ten chapters of the first volume, from its second on.
  const told = first!.chapters.slice(1, 11)
  const person = { projectId, type: 'character', name: 'Anne' } as const
  const { id: anne } = await database.writeTransaction((db) => createAsset(db, person))
  for (const { id, title } of told)
    await database.writeTransaction((db) => settle(db, { projectId, anne }, id, `What happens in ${title}`))
  await database.writeTransaction((db) => deleteChaptersInTransaction(db, [told[2]!.id]))
  await database.writeTransaction((db) => restoreChapterRecovery(db, listChapterRecovery(db)[0]!.id))
  expect(titles()).toEqual(imported)
  const added = { projectId, volumeId: first!.volume.id, title: 'Lyme' }
  const { id: addedId } = await database.writeTransaction((db) => createChapter(db, added))
  const words = { mode: 'append', text: 'They went to the sea.', writer: 'author' } as const
  await requireChapterDocumentService().applyProseEdit(addedId, words)
  // Index 13 comes right after the 13 chapters of the first volume, so the new one must stand at
  // that volume's end and before all of the second.
  const order = imported.toSpliced(13, 0, 'Lyme')
  expect(titles()).toEqual(order)

  // One event for each of the ten chapters. The chapter that was deleted and restored must have
  // its event back, and in its old place.
  const events = database.read((db) => listTimelineEvents(db, { projectId, orderBy: 'chronology' }))
  expect(events.map(({ name }) => name)).toEqual(told.map(({ title }) => `What happens in ${title}`))
  await talk.send('Where are we?', callOf('list_chapters', {}), { text: ['At the sea.'] })
  await talk.settled()
  const { items } = talk.results()[0] as { items: { title: string; number: number }[] }
  expect(items.map(({ title }) => title)).toEqual(order)
  // Numbers run on across the volumes: 26 titles are numbered from 1 to 26.
  expect(items.map(({ number }) => number)).toEqual(order.map((_title, at) => at + 1))

  const folder = mkdtempSync(join(tmpdir(), 'book-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const dbPath = join(folder, 'app.sqlite')
  // The export job takes a path and no connection, so it gets a file of its own. `VACUUM INTO`
  // needs a target that doesn't exist yet or is empty.
  database.read((db) => db.prepare('VACUUM INTO ?').run(dbPath))
  for (const format of EXPORT_FORMATS) {
    const name = `book.${format === 'markdown' ? 'md' : format}`
    const targetPath = join(folder, name)
    await runExportJob({ dbPath, projectId, format, targetPath })
    const { chapters } = await parseReferenceDocument({ name, bytes: readFileSync(targetPath) })
    const read = chapters.map(({ title, body }) => `${title}\n${body}`).join('\n')
    expect(read, format).not.toMatch(/Anne marries|\p{Script=Han}/u)
    // The title has to end its line, or "Chapter 1" would also be found in "Chapter 12".
    const places = order.map((title) => read.search(new RegExp(`${title}$`, 'm')))
    expect(places, format).toEqual(places.toSorted((one, other) => one - other))
    // A missing title gives -1. Were it the first one, the places would still be sorted, so this
    // needs its own check.
    expect(places, format).not.toContain(-1)
  }
})
