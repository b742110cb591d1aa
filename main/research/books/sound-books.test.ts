/*
 * Takes small books through staging, and some through the commit, with a database in memory. The
 * service is given parseReferenceDocument in place of its worker, so parsing runs within the test
 * itself. The EPUBs are built from a page and a manifest entry for the cover, which is where they
 * differ.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { archiveOf } from '../../novel/manuscripts/archive-of.ts'
import { parseReferenceDocument } from '../../novel/manuscripts/index.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { clearImportMaterials } from './held-texts.ts'
import { ReferenceImportService } from './import-service.ts'
import { getReferenceSource } from './library.ts'

let database: LocalDatabase
beforeEach(() => {
  database = new LocalDatabase(':memory:')
})
afterEach(() => {
  // The held texts belong to the module and not to the database, so a new database alone would
  // leave them to the next test.
  clearImportMaterials()
  database.close()
})

/** An EPUB with a cover and one page. */
const bookOf = (page: string, cover: string) =>
  archiveOf([
    { name: 'mimetype', content: 'application/epub+zip', method: 0 },
    { name: 'META-INF/container.xml', content: '<container><rootfile full-path="b.opf"/></container>' },
    {
      name: 'b.opf',
      content: `<package><manifest>${cover}<item id="p" href="p.xhtml" media-type="application/xhtml+xml"/></manifest>
        <spine><itemref idref="cover"/><itemref idref="p"/></spine></package>`,
    },
    { name: 'cover.svg', content: '<svg xmlns="http://www.w3.org/2000/svg"/>' },
    { name: 'cover.xhtml', content: '<html><body><img src="cover.svg"/></body></html>' },
    { name: 'p.xhtml', content: `<html><body>${page}</body></html>` },
  ])

/** The chapters that their author sees before they take the book in. */
async function chaptersOf(bytes: Uint8Array): Promise<string[]> {
  const imports = new ReferenceImportService(
    () => database,
    (job) => parseReferenceDocument(job),
  )
  const staged = await imports.stage('page', 'r', { name: 'book.epub', bytes })
  // A failure comes back as its reason in the list, so a refused book shows up in the comparison
  // instead of throwing.
  return staged.status === 'ready' ? staged.preview.chapters.map(({ title }) => title) : [staged.reason]
}

test('a book whose cover is a drawing is not called damaged', async () => {
  // The spine names the cover first, and here its item is the drawing itself and no XHTML page. It
  // must neither stop the import nor become a chapter.
  const cover = '<item id="cover" href="cover.svg" media-type="image/svg+xml"/>'
  expect(await chaptersOf(bookOf('<h1>The lamp</h1><p>Rain.</p>', cover))).toEqual(['The lamp'])
})

test('a Japanese word is read once, also where its sound stands above it', async () => {
  const cover = '<item id="cover" href="cover.xhtml" media-type="application/xhtml+xml"/>'
  // The rt element holds the sound of the word. Were it read as text, the title would be 階段かいだん,
  // with the word in it twice.
  const page = '<h1><ruby>階段<rt>かいだん</rt></ruby></h1><p>雨。</p>'
  expect(await chaptersOf(bookOf(page, cover))).toEqual(['階段'])
})

test('a book that an earlier version has taken in is known again, with the text on which its research counts', async () => {
  const cover = '<item id="cover" href="cover.xhtml" media-type="application/xhtml+xml"/>'
  const file = {
    name: 'book.epub',
    bytes: bookOf('<h1><ruby>階段<rt>かいだん</rt></ruby></h1><p>雨。</p>', cover),
  }
  // Each call makes a new service, so the second import knows the first one only through the
  // database and the held texts. With earlier set, every parse is done as the first version did
  // it.
  const bring = async (earlier: boolean) => {
    const imports = new ReferenceImportService(
      () => database,
      (job) => parseReferenceDocument({ ...job, ...(earlier && { asFirst: true }) }),
    )
    const staged = await imports.stage('page', 'r', file)
    if (staged.status === 'failed') throw new Error(staged.reason)
    return { imports, ...staged.preview }
  }
  const { imports, stagingId } = await bring(true)
  const names = { title: '階段', bookAuthor: '' }
  const { revisionId } = await imports.commit('page', { stagingId, ...names })
  const again = await bring(false)
  // Without the flag the service parses the file as it is done now, then once more with asFirst.
  // That second reading matches the committed revision, so it is the one that is kept, and the
  // title has the sound in it again.
  expect(again).toMatchObject({ known: { revisionId }, chapters: [{ title: '階段かいだん' }] })
  // The staging id is that of the second import, while the revision is the one from the first. The
  // commit must answer with that same revision and not make a new one.
  const reattached = { stagingId: again.stagingId, ...names, reattachRevisionId: revisionId }
  expect(await imports.commit('page', reattached)).toMatchObject({ revisionId, hasText: true })
})

test('a text without headings has the title of its book', async () => {
  const imports = new ReferenceImportService(
    () => database,
    (job) => parseReferenceDocument(job),
  )
  const staged = await imports.stage('page', 'r', { name: 'a.txt', bytes: Buffer.from('Rain. The ferry.') })
  if (staged.status === 'failed') throw new Error(staged.reason)
  const { stagingId } = staged.preview
  const { revisionId } = await imports.commit('page', { stagingId, title: 'The Ferry', bookAuthor: '' })
  // The title was given with the commit and stands nowhere in the file. CHAPTER_TITLE puts it in
  // place of the chapter's own when the row is read.
  expect(database.read((db) => getReferenceSource(db, revisionId)?.chapters[0]?.title)).toBe('The Ferry')
})
