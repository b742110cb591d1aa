/*
 * Runs exports against a temporary SQLite database and reads the results back: as text, through a
 * Markdown renderer, through the app's own importers, or entry by entry from the archive. novelOf
 * stores a novel through the same functions that create projects and chapters elsewhere, and
 * exported returns the bytes of its file. A fresh folder and database stand ready for each test,
 * though the journal test brings a novel of its own and the file names need neither.
 */
import { randomUUID } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Window } from 'happy-dom'
import { marked } from 'marked'
import { afterEach, beforeEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import {
  EXPORT_FORMATS,
  type ExportFormat,
  type ExportOptions,
  type ExportPresetId,
  PROJECT_LANGUAGES,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { createChapters, updateChapter } from '../chapters/index.ts'
import { getNovelContents } from '../chapters/novel-contents.ts'
import { finishedBodyOf } from '../documents/index.ts'
import { NovelOnDisk, Replica } from '../documents/novel-on-disk.ts'
import { splitManuscript } from '../import/split-manuscript.ts'
import {
  parseDocxManuscript,
  parseReferenceDocument,
  readReferenceArchive,
  REFERENCE_LIMITS,
} from '../manuscripts/index.ts'
import { createOutlineNode } from '../outline/index.ts'
import { createProject } from '../projects/index.ts'
import { runExportJob } from './export-job.ts'
import { flushLaggingChapterProjections } from './export-novel.ts'
import { sanitizeFileName } from './file-name.ts'
import { formatNovelAsEpub } from './formats/electronic-book.ts'

let folder: string
let database: LocalDatabase
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'export-'))
  database = new LocalDatabase(join(folder, 'app.sqlite'))
})
// The database is closed first, because Windows does not delete a file that is still open.
afterEach(() => {
  database.close()
  rmSync(folder, { recursive: true })
})

const text = (value: string) => ({ type: 'text', text: value })
/**
 * `as never` lets these reduced nodes pass for the full node types that finishedBodyOf takes.
 */
const paragraph = (...children: object[]) => ({ type: 'paragraph', children }) as never
const heading = (tag: string, value: string) => ({ type: 'heading', tag, children: [text(value)] }) as never
const item = (...children: object[]) => ({ type: 'listitem', children })

/**
 * The inner list sits in a list item of its own, beside the items and not inside "eggs". Exports
 * flatten it to three lines: milk, eggs, brown.
 */
const SHOPPING = {
  type: 'list',
  children: [item(text('milk')), item(text('eggs')), item({ type: 'list', children: [item(text('brown'))] })],
} as never

/**
 * One chapter as a test describes it. Without an authorNote, novelOf leaves the note untouched.
 */
interface Told {
  title: string
  nodes: Parameters<typeof finishedBodyOf>[0]
  authorNote?: string
}

/**
 * The default title has & and < in it, so that the formats made of markup have something to
 * escape. Notes are added by index, which relies on createChapters returning its ids in the order
 * of its input.
 */
function novelOf(
  chapters: Told[],
  { title = 'Tides & <Co>', language = 'en-US' }: { title?: string; language?: ProjectLanguage } = {},
): string {
  return database.read((db) => {
    // The second sentence gives the story away; a test below expects to find it in no format.
    const description = 'Wren looks for her sister. The ferryman took her.'
    const { id: projectId } = createProject(db, { title, description, language })
    const bodies = chapters.map((told) => ({ title: told.title, body: finishedBodyOf(told.nodes) }))
    createChapters(db, projectId, bodies).forEach((id, at) => {
      const authorNote = chapters[at]?.authorNote
      if (authorNote) updateChapter(db, { id, authorNote })
    })
    return projectId
  })
}

/**
 * Only for novels with text, as an empty one fails the expectation here.
 */
async function exported(projectId: string, format: ExportFormat, options?: ExportOptions): Promise<Buffer> {
  const targetPath = join(folder, `novel.${format}`)
  const job = { dbPath: database.databasePath, projectId, format, options }
  expect((await runExportJob({ ...job, targetPath })).empty).toBe(false)
  const file = readFileSync(targetPath)
  // The next export in the same format uses the same path, and streamToFile refuses a path that
  // exists.
  rmSync(targetPath)
  return file
}

/**
 * Leaves nothing but the text of the chapters.
 */
const bare = { includeTitlePage: false, includeChapterTitles: false }

test('plain text has a title page, Windows line ends and the layout of the platform', async () => {
  // The first title gets a number from the preset, while the second already has one and keeps it.
  // Its "$&" would turn into something else if the title were ever used as a replacement pattern.
  // The line break splits one paragraph into two lines, and the space after it goes.
  const chapters = [
    {
      title: '回家',
      nodes: [paragraph(text('潮。'), { type: 'linebreak' }, text(' 风。')), SHOPPING],
      authorNote: '谢谢',
    },
    { title: '第二章$&', nodes: [heading('h2', '夜'), paragraph(text('灯。'))] },
  ]
  const projectId = novelOf(chapters, { language: 'zh-CN' })
  const lines = async (options: ExportOptions) =>
    (await exported(projectId, 'txt', options)).toString().split('\r\n')
  const rule = '─'.repeat(16)
  // The note of the first chapter is absent, because includeAuthorNotes was not set. The author's
  // name has lost the spaces around it.
  expect(await lines({ author: ' Lin ', exportPreset: 'qidian' })).toEqual([
    '\ufeff《Tides & <Co>》',
    '作者：Lin',
    '',
    rule,
    '',
    '第1章 回家',
    '',
    '潮。',
    '风。',
    'milk',
    'eggs',
    'brown',
    '',
    '第二章$&',
    '',
    '夜',
    '灯。',
    '',
  ])
  // This preset indents each line of the story, headings too, by two ideographic spaces and puts
  // an empty line after it. The author's note follows its chapter without an indent.
  expect(await lines({ ...bare, exportPreset: 'jjwxc', includeAuthorNotes: true })).toEqual([
    expect.stringMatching(/^\ufeff【导出说明】/),
    '\u3000\u3000潮。',
    '',
    '\u3000\u3000风。',
    '',
    '\u3000\u3000milk',
    '',
    '\u3000\u3000eggs',
    '',
    '\u3000\u3000brown',
    '',
    expect.stringContaining('作者的话'),
    '谢谢',
    '',
    '\u3000\u3000夜',
    '',
    '\u3000\u3000灯。',
    '',
  ])
})

/**
 * Prose that Markdown could take for headings, quotes, lists, fences, comments, rules, links,
 * tags, entities or emphasis. "3.5 km" begins like a numbered item but is none, and has to survive
 * the escaping as well.
 */
const CURIOUS = [
  '# a',
  '> a',
  '* a',
  '+ a',
  '- a',
  '12. a',
  '3) a',
  '~~~',
  '```',
  '<!-- a',
  '___',
  '3.5 km',
  '[Anna]: Hello',
  'It was <Fireball>, 3 < 4 &amp; &copy; & so on.',
  '¯\\_(ツ)_/¯',
  'f**k and s**t, ~~so~~ `loud` _it_ was: ![a](b)',
  'C:\\dir\\',
  'No. #',
]

test('no text turns into markup in Markdown, here or elsewhere', async () => {
  const nodes = [
    ...CURIOUS.map((line) => paragraph(text(line))),
    heading('h1', 'One #'),
    heading('h5', 'Five'),
  ]
  const projectId = novelOf([{ title: '- Dash', nodes }])
  const markdown = (await exported(projectId, 'markdown', { author: 'Lin' })).toString()
  const { body } = new Window().document
  body.innerHTML = await marked(markdown)
  // Headings in the text move down by two, below the book's H1 and the chapter's H2: h1 becomes
  // H3, and h5 would be 7 but stops at H6. The "#" at the end of "One #" would vanish as a closing
  // mark if it were not escaped.
  expect([...body.children].map(({ tagName, textContent }) => [tagName, textContent])).toEqual([
    ['H1', 'Tides & <Co>'],
    ['P', 'by Lin'],
    ['H2', '- Dash'],
    ...CURIOUS.map((line) => ['P', line]),
    ['H3', 'One #'],
    ['H6', 'Five'],
  ])
  // The first piece is skipped, since the title page comes before the chapter. The app's own
  // import has to undo the escaping exactly, too.
  const [, chapter] = splitManuscript({ source: { format: 'md', text: markdown }, language: 'en-US' })
  expect(chapter?.body.split('\n').slice(0, CURIOUS.length)).toEqual(CURIOUS)
})

/** All that a file says, also where only programs look; the fonts of a Word file have names of their own. */
async function wordsIn(projectId: string, format: ExportFormat, options?: ExportOptions): Promise<string> {
  const bytes = await exported(projectId, format, options)
  if (format === 'txt' || format === 'markdown') return bytes.toString()
  const files = [...readReferenceArchive(bytes, REFERENCE_LIMITS)].filter(([name]) => !name.includes('theme'))
  return files.map(([, file]) => Buffer.from(file).toString()).join('\n')
}

test.each(EXPORT_FORMATS)(
  'no book tells its ending beforehand, or names chapters that are only planned (%s)',
  async (format) => {
    const rain = { nodes: [paragraph(text('It rained.'))] }
    const chapters = [
      { ...rain, title: 'One' },
      { title: 'Pause', nodes: [] },
      { ...rain, title: 'Three' },
    ]
    // "Pause" is empty but lies between chapters with text, so it is kept. "Wren dies" comes after
    // the last text and holds only an empty paragraph, so its title must not appear.
    const words = await wordsIn(novelOf([...chapters, { title: 'Wren dies', nodes: [paragraph()] }]), format)
    expect(words).not.toMatch(/The ferryman took her|Wren dies/)
    for (const { title } of chapters) expect(words).toContain(title)
  },
)

// Chinese and Japanese are left out because their own words are written with Han characters.
test.each(PROJECT_LANGUAGES.filter((language) => !/zh|ja/.test(language)))(
  'a book has no word of another language than its own (%s)',
  async (language) => {
    const chapters = [{ title: 'A', nodes: [paragraph(text('B'))], authorNote: 'C' }]
    const projectId = novelOf(chapters, { language })
    for (const format of EXPORT_FORMATS) {
      const words = await wordsIn(projectId, format, { author: 'Lin', includeAuthorNotes: true })
      // Han characters and full-width punctuation would show that a label, such as the byline or
      // the heading of the note, came from the texts of another language.
      expect(words, format).not.toMatch(/[\p{Script=Han}《》【】：（）]/u)
    }
  },
)

/**
 * Made to be awkward for XML: a form feed, which XML 1.0 forbids, then signs that need escaping,
 * and a chapter without text in the middle.
 */
const storm = [
  { title: 'One & <two>', nodes: [paragraph(text('Rain\f & "wind".')), heading('h1', 'Night'), SHOPPING] },
  { title: 'Empty', nodes: [] },
  { title: 'Three', nodes: [paragraph(text('Sea.'))] },
]

test('a DOCX without title page comes back as the same chapters', async () => {
  const file = await exported(novelOf(storm), 'docx', { includeTitlePage: false })
  // The form feed is dropped and the list comes back as plain paragraphs. "Empty" keeps its place,
  // with no blocks.
  expect(parseDocxManuscript(file, 'en-US')).toMatchObject([
    {
      title: 'One & <two>',
      body: 'Rain & "wind".\n\nNight\n\nmilk\n\neggs\n\nbrown',
      blocks: [
        { type: 'paragraph', text: 'Rain & "wind".' },
        { type: 'heading', tag: 'h1', text: 'Night' },
        ...['milk', 'eggs', 'brown'].map((line) => ({ type: 'paragraph', text: line })),
      ],
    },
    { title: 'Empty', body: '', blocks: [] },
    { title: 'Three', body: 'Sea.', blocks: [{ type: 'paragraph', text: 'Sea.' }] },
  ])
})

test('a DOCX is set as editors expect a manuscript: a serif of 12 points, and black titles', async () => {
  const projectId = novelOf(storm, { language: 'zh-CN' })
  const styles = readReferenceArchive(await exported(projectId, 'docx'), REFERENCE_LIMITS).get(
    'word/styles.xml',
  )
  const xml = Buffer.from(styles!).toString()
  // These defaults hold wherever no style says otherwise.
  const [usual] = /<w:docDefaults>.*?<\/w:docDefaults>/s.exec(xml)!
  expect(usual).toContain('w:ascii="Times New Roman"')
  expect(usual).toContain('w:eastAsia="SimSun"')
  // Word counts font sizes in half points, so 24 means 12 points.
  expect(usual).toContain('<w:sz w:val="24"/>')
  const titles = xml.match(/<w:style [^>]*w:styleId="(?:Title|Heading\d)".*?<\/w:style>/gs)!
  // The number is checked first, or the loop below would pass over a missing style unnoticed.
  expect(titles).toHaveLength(7)
  for (const style of titles) expect(style).toContain('<w:color w:val="000000"/>')
})

test('an EPUB is read back as the same chapters, and its type stands where readers look for it', async () => {
  const bytes = await exported(novelOf(storm), 'epub')
  // The header of a ZIP entry takes 30 bytes, and the name follows at once. "mimetype" has 8
  // characters and the media type 20, so together they end at 58. An extra field or compression
  // would move or change these bytes.
  expect(bytes.subarray(30, 58).toString()).toBe('mimetypeapplication/epub+zip')
  const { chapters } = await parseReferenceDocument({ name: 'novel.epub', bytes })
  // "Empty" has a page in the book, but parseReferenceDocument returns no chapter for it.
  expect(chapters.map(({ title, body }) => [title, body.split(/\n+/)])).toEqual([
    ['One & <two>', ['Rain & "wind".', 'Night', 'milk', 'eggs', 'brown']],
    ['Three', ['Sea.']],
  ])
})

test('an electronic book of two thousand chapters takes no half gigabyte to pack', async () => {
  // The chapters have no blocks, so what is measured is the cost of packing many entries and not
  // that of long texts.
  const chapters = Array.from({ length: 2000 }, (_, at) => {
    return { id: `${at}`, title: `${at}`, blocks: [], number: at, authorNote: '' }
  })
  // maxRSS is the highest memory use of the process so far, in kilobytes. The difference therefore
  // grows only if packing goes beyond the earlier peak; the limit is about 250 MB.
  const before = process.resourceUsage().maxRSS
  await formatNovelAsEpub({ title: 'Tides', author: '', language: 'en-US', chapters })
  const kilobytes = process.resourceUsage().maxRSS - before
  expect(kilobytes).toBeLessThan(250_000)
})

test('the end of a scene stands in every format', async () => {
  const [rain, wind, sea] = ['Rain.', 'Wind.', 'Sea.'].map((line) => paragraph(text(line)))
  // Empty paragraphs at the beginning and the end disappear, and the two in the middle count as
  // one break.
  const projectId = novelOf([
    { title: 'One', nodes: [paragraph(), rain!, wind!, paragraph(), paragraph(), sea!, paragraph()] },
  ])
  const read = async (format: ExportFormat, options = bare) => {
    const bytes = await exported(projectId, format, options)
    const name = `a.${format === 'markdown' ? 'md' : format}`
    return { text: bytes.toString(), book: await parseReferenceDocument({ name, bytes }) }
  }
  // Plain text shows the break as one empty line. Markdown and EPUB need a paragraph with a
  // no-break space in it, while DOCX gives back an empty paragraph.
  expect((await read('txt')).text).toBe('\ufeffRain.\r\nWind.\r\n\r\nSea.\r\n')
  expect((await read('markdown')).text).toBe('Rain.\n\nWind.\n\n\u00a0\n\nSea.\n')
  const pages = readReferenceArchive(await exported(projectId, 'epub', bare), REFERENCE_LIMITS)
  const page = [...pages.values()].map((bytes) => bytes.toString()).find((text) => text.includes('Wind.'))
  // The space may be written as the character itself or as its numeric entity.
  expect(page).toMatch(/Wind\.<\/p>\s*<p>(?:\u00a0|&#160;)<\/p>\s*<p>Sea\./)
  const docx = await exported(projectId, 'docx', bare)
  expect(parseDocxManuscript(docx, 'en-US')[0]?.blocks?.map((block) => block.text)).toEqual([
    'Rain.',
    'Wind.',
    '',
    'Sea.',
  ])
})

test('a book has its chapters in the order in which its author sees them', async () => {
  const projectId = novelOf([])
  const titles = database.read((db) => {
    const body = finishedBodyOf([paragraph(text('Rain.'))])
    const [one, two] = ['One', 'Two'].map(
      (title) => createOutlineNode(db, { projectId, nodeType: 'volume', title }).id,
    )
    // Stored as A, C, B, but A and B share the first volume, so readers have to meet A, B, C. The
    // titles to compare with come from getNovelContents, which ties the export to the same order.
    const chapters = [
      { title: 'A', volumeId: one!, body },
      { title: 'C', volumeId: two!, body },
      { title: 'B', volumeId: one!, body },
    ]
    createChapters(db, projectId, chapters)
    return getNovelContents(db, { projectId }).volumes.flatMap(({ chapters }) =>
      chapters.map(({ title }) => title),
    )
  })
  expect(titles).toEqual(['A', 'B', 'C'])
  const markdown = (await exported(projectId, 'markdown', { includeTitlePage: false })).toString()
  expect(markdown.match(/(?<=^## ).+/gm)).toEqual(titles)
})

test('only the chosen chapters go out, under their own numbers', async () => {
  const projectId = novelOf(storm)
  const chapterIds = database.read((db) =>
    db.prepare("SELECT id FROM chapters WHERE title = 'Three'").pluck().all(),
  ) as string[]
  // "Three" goes out alone and still has the number 3 that it has in the whole novel, not 1.
  const options = { chapterIds, includeTitlePage: false, exportPreset: 'fanqie' as ExportPresetId }
  expect((await exported(projectId, 'txt', options)).toString()).toBe('\ufeff第3章 Three\r\n\r\nSea.\r\n')
})

test('a preview shows the beginning; without text nothing is written', async () => {
  const preview = async (projectId: string, format: ExportFormat, options?: ExportOptions) => {
    const job = { dbPath: database.databasePath, projectId, format, options }
    return (await runExportJob(job)).preview
  }
  const long = novelOf([{ title: 'One', nodes: [paragraph(text('x'.repeat(9000)))] }, ...storm])
  // The count covers all four chapters, "Empty" included, although the text breaks off after 1600
  // characters, within the 9000 of the first chapter.
  expect(await preview(long, 'txt')).toMatchObject({ chapterCount: 4, title: 'Tides & <Co>' })
  expect((await preview(long, 'txt'))?.text).toHaveLength(1600)
  // Only the first chapter is shown, as a preview reads no further. The form feed is still there,
  // because the excerpt is plain text and not XML.
  expect((await preview(novelOf(storm), 'docx', { author: 'Lin' }))?.text).toBe(
    'Tides & <Co>\n\nLin\n\nOne & <two>\n\nRain\f & "wind".\n\nNight\n\nmilk\n\neggs\n\nbrown',
  )
  // An empty paragraph is no text: the novel counts 0 chapters, yet its preview still shows the
  // title "One".
  const blank = novelOf([{ title: 'One', nodes: [paragraph()] }], { title: 'Blank' })
  expect(await preview(blank, 'epub')).toMatchObject({ text: 'One', chapterCount: 0 })
  const job = {
    dbPath: database.databasePath,
    projectId: blank,
    format: 'txt',
    targetPath: join(folder, 'a'),
  } as const
  expect(await runExportJob(job)).toEqual({ chapterCount: 0, empty: true })
  await expect(runExportJob({ ...job, projectId: 'gone' })).rejects.toThrow('Project does not exist.')
})

test('words that are only in the journal so far go out, too', async () => {
  // This novel has its own database, so the job below takes its path from here, and the novel is
  // removed at the end of the test.
  const novel = new NovelOnDisk()
  const chapterId = novel.addChapter()
  // The replica starts from the stored state, so its update builds on what the chapter already
  // holds.
  const author = new Replica(await novel.stateOf(chapterId))
  author.write('Typed a second ago.')
  const updateBytes = Y.encodeStateAsUpdate(author.doc)
  await novel.service.mutateChapter(chapterId, { source: 'local', clientUpdateId: randomUUID(), updateBytes })
  // Without this call the sentence would be in the journal alone, and the job reads chapter rows
  // over its own connection.
  await flushLaggingChapterProjections(novel.database, novel.projectId)
  const job = { dbPath: novel.databasePath, projectId: novel.projectId, format: 'markdown' } as const
  expect((await runExportJob(job)).preview?.text).toContain('Typed a second ago.')
  novel.remove()
})

// A device name is reserved even before an ending, so the underscore goes in front of the dot;
// "Console" only begins like one. "潮" takes 3 bytes in UTF-8, so 200 bytes hold 66 of them, which
// is 198. "???" leaves an empty name, for which promptSavePath has a substitute.
test.each([
  ['第一章：潮/汐?', '第一章：潮 汐'],
  ['a\tb\u0000c', 'a b c'],
  ['CON', 'CON_'],
  ['com1.draft', 'com1_.draft'],
  ['Console', 'Console'],
  ['Wait... ', 'Wait'],
  ['潮'.repeat(100), '潮'.repeat(66)],
  ['???', ''],
])('a novel called %j is saved as %j', (title, name) => {
  expect(sanitizeFileName(title)).toBe(name)
})
