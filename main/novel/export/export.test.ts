import { randomUUID } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import type { ExportFormat, ExportOptions, ExportPresetId } from '../../../shared/novel/index.ts'
import { LocalDatabase } from '../../runtime/index.ts'
import { createChapters, updateChapter } from '../chapters/index.ts'
import { finishedBodyOf } from '../documents/index.ts'
import { NovelOnDisk, Replica } from '../documents/novel-on-disk.ts'
import { parseDocxManuscript, parseReferenceDocument } from '../manuscripts/index.ts'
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
afterEach(() => {
  database.close()
  rmSync(folder, { recursive: true })
})

const text = (value: string) => ({ type: 'text', text: value })
const paragraph = (...children: object[]) => ({ type: 'paragraph', children }) as never
const heading = (tag: string, value: string) => ({ type: 'heading', tag, children: [text(value)] }) as never
const item = (...children: object[]) => ({ type: 'listitem', children })

const SHOPPING = {
  type: 'list',
  children: [item(text('milk')), item(text('eggs')), item({ type: 'list', children: [item(text('brown'))] })],
} as never

interface Told {
  title: string
  nodes: Parameters<typeof finishedBodyOf>[0]
  authorNote?: string
}

function novelOf(chapters: Told[], title = 'Tides & <Co>'): string {
  return database.read((db) => {
    const { id: projectId } = createProject(db, { title, description: 'A\n\n # novel', language: 'en-US' })
    const bodies = chapters.map((told) => ({ title: told.title, body: finishedBodyOf(told.nodes) }))
    createChapters(db, projectId, bodies).forEach((id, at) => {
      const authorNote = chapters[at]?.authorNote
      if (authorNote) updateChapter(db, { id, authorNote })
    })
    return projectId
  })
}

async function exported(projectId: string, format: ExportFormat, options?: ExportOptions): Promise<Buffer> {
  const targetPath = join(folder, `novel.${format}`)
  const job = { dbPath: database.databasePath, projectId, format, options }
  expect((await runExportJob({ ...job, targetPath })).empty).toBe(false)
  const file = readFileSync(targetPath)
  rmSync(targetPath)
  return file
}

const bare = { includeTitlePage: false, includeChapterTitles: false }

test('plain text has a title page, Windows line ends and the layout of the platform', async () => {
  const projectId = novelOf([
    {
      title: '回家',
      nodes: [paragraph(text('潮。'), { type: 'linebreak' }, text(' 风。')), SHOPPING],
      authorNote: '谢谢',
    },
    { title: '第二章$&', nodes: [heading('h2', '夜'), paragraph(text('灯。'))] },
  ])
  const lines = async (options: ExportOptions) =>
    (await exported(projectId, 'txt', options)).toString().split('\r\n')
  const rule = '─'.repeat(16)
  expect(await lines({ author: ' Lin ', exportPreset: 'qidian' })).toEqual([
    '\ufeff《Tides & <Co>》',
    '作者：Lin',
    '',
    'A',
    '',
    ' # novel',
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

test('no text turns into markup in Markdown', async () => {
  const starts = [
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
    'a # b',
    '[Anna]: Hello',
    'It was <Fireball>, 3 < 4.',
  ]
  const nodes = [
    ...starts.map((start) => paragraph(text(start))),
    heading('h1', 'One'),
    heading('h5', 'Five'),
  ]
  const markdown = await exported(novelOf([{ title: '- Dash', nodes }]), 'markdown', { author: 'Lin' })
  expect(markdown.toString().split('\n\n')).toEqual([
    '# Tides & \\<Co>',
    '*作者：Lin*',
    'A',
    ' # novel',
    '## \\- Dash',
    '\\# a',
    '\\> a',
    '\\* a',
    '\\+ a',
    '\\- a',
    '12\\. a',
    '3\\) a',
    '\\~~~',
    '\\```',
    '\\<!-- a',
    '\\___',
    '3\\.5 km',
    'a # b',
    '\\[Anna]: Hello',
    'It was \\<Fireball>, 3 < 4.',
    '### One',
    '###### Five\n',
  ])
})

const storm = [
  { title: 'One & <two>', nodes: [paragraph(text('Rain\f & "wind".')), heading('h1', 'Night'), SHOPPING] },
  { title: 'Empty', nodes: [] },
  { title: 'Three', nodes: [paragraph(text('Sea.'))] },
]

test('a DOCX without title page comes back as the same chapters', async () => {
  const file = await exported(novelOf(storm), 'docx', { includeTitlePage: false })
  expect(parseDocxManuscript(file, 'en-US')).toEqual([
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

test('an EPUB is read back as the same chapters, and its type stands where readers look for it', async () => {
  const bytes = await exported(novelOf(storm), 'epub')
  expect(bytes.subarray(30, 58).toString()).toBe('mimetypeapplication/epub+zip')
  const { chapters } = await parseReferenceDocument({ name: 'novel.epub', bytes })
  expect(chapters.map(({ title, body }) => [title, body.split(/\n+/)])).toEqual([
    ['One & <two>', ['Rain & "wind".', 'Night', 'milk', 'eggs', 'brown']],
    ['Three', ['Sea.']],
  ])
})

test('an electronic book of two thousand chapters takes no half gigabyte to pack', async () => {
  const chapters = Array.from({ length: 2000 }, (_, at) => {
    return { id: `${at}`, title: `${at}`, blocks: [], number: at, authorNote: '' }
  })
  const before = process.resourceUsage().maxRSS
  await formatNovelAsEpub({ title: 'Tides', author: '', language: 'en-US', description: '', chapters })
  const kilobytes = process.resourceUsage().maxRSS - before
  expect(kilobytes).toBeLessThan(250_000)
})

test('the end of a scene stands in every format', async () => {
  const [rain, wind, sea] = ['Rain.', 'Wind.', 'Sea.'].map((line) => paragraph(text(line)))
  const projectId = novelOf([
    { title: 'One', nodes: [paragraph(), rain!, wind!, paragraph(), paragraph(), sea!, paragraph()] },
  ])
  const read = async (format: ExportFormat, options = bare) => {
    const bytes = await exported(projectId, format, options)
    const name = `a.${format === 'markdown' ? 'md' : format}`
    return { text: bytes.toString(), book: await parseReferenceDocument({ name, bytes }) }
  }
  expect((await read('txt')).text).toBe('\ufeffRain.\r\nWind.\r\n\r\nSea.\r\n')
  expect((await read('markdown')).text).toBe('Rain.\n\nWind.\n\n\u00a0\n\nSea.\n')
  expect((await read('epub')).book.chapters[0]?.body).toMatch(/Wind\.\n\n\u00a0\n\nSea\./)
  const docx = await exported(projectId, 'docx', bare)
  expect(parseDocxManuscript(docx, 'en-US')[0]?.blocks?.map((block) => block.text)).toEqual([
    'Rain.',
    'Wind.',
    '',
    'Sea.',
  ])
})

test('only the chosen chapters go out, under their own numbers', async () => {
  const projectId = novelOf(storm)
  const chapterIds = database.read((db) =>
    db.prepare("SELECT id FROM chapters WHERE title = 'Three'").pluck().all(),
  ) as string[]
  const options = { chapterIds, includeTitlePage: false, exportPreset: 'fanqie' as ExportPresetId }
  expect((await exported(projectId, 'txt', options)).toString()).toBe('\ufeff第3章 Three\r\n\r\nSea.\r\n')
})

test('a preview shows the beginning; without text nothing is written', async () => {
  const preview = async (projectId: string, format: ExportFormat, options?: ExportOptions) => {
    const job = { dbPath: database.databasePath, projectId, format, options }
    return (await runExportJob(job)).preview
  }
  const long = novelOf([{ title: 'One', nodes: [paragraph(text('x'.repeat(9000)))] }, ...storm])
  expect(await preview(long, 'txt')).toMatchObject({ chapterCount: 4, title: 'Tides & <Co>' })
  expect((await preview(long, 'txt'))?.text).toHaveLength(1600)
  expect((await preview(novelOf(storm), 'docx', { author: 'Lin' }))?.text).toBe(
    'Tides & <Co>\n\nLin\n\nA\n\n# novel\n\nOne & <two>\n\nRain\f & "wind".\n\nNight\n\nmilk\n\neggs\n\nbrown',
  )
  const blank = novelOf([{ title: 'One', nodes: [paragraph()] }], 'Blank')
  expect((await preview(blank, 'epub'))?.text).toBe('One')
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
  const novel = new NovelOnDisk()
  const chapterId = novel.addChapter()
  const author = new Replica(await novel.stateOf(chapterId))
  author.write('Typed a second ago.')
  const updateBytes = Y.encodeStateAsUpdate(author.doc)
  await novel.service.mutateChapter(chapterId, { source: 'local', clientUpdateId: randomUUID(), updateBytes })
  await flushLaggingChapterProjections(novel.database, novel.projectId)
  const job = { dbPath: novel.databasePath, projectId: novel.projectId, format: 'markdown' } as const
  expect((await runExportJob(job)).preview?.text).toContain('Typed a second ago.')
  novel.remove()
})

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
