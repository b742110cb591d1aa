/*
 * Tests the way of a manuscript from text or DOCX to a stored novel. Most tests call split and
 * look at titles, volumes, bodies or blocks; others go on through buildImportedChapter and
 * importNovel and read the result back from a database. Tables of cases pin down how layouts,
 * headings and title pages are told apart, so a change to one rule shows at once which others it
 * touches. The last tests cover failures and the sample novel.
 */
import { Document, ExternalHyperlink, HeadingLevel, Packer, Paragraph, TextRun } from 'docx'
import { beforeEach, expect, test } from 'vitest'
import {
  type ExportBlock,
  type ManuscriptSource,
  PROJECT_LANGUAGES,
  type ProjectLanguage,
} from '../../../shared/novel/index.ts'
import { type Page, sanitizeError } from '../../ipc/index.ts'
import {
  type Connection,
  createEmptyAccountDatabase,
  LocalDataWriteError,
  runInTransaction,
} from '../../runtime/index.ts'
import { listChapters, readChapter } from '../chapters/index.ts'
import { getNovelContents } from '../chapters/novel-contents.ts'
import { txtLines } from '../export/formats/plain-text.ts'
import type { NovelDocument } from '../export/novel-document.ts'
import { getProjectOpenState } from '../open-state/index.ts'
import { connectNovelPorts, type NovelPorts } from '../ports.ts'
import { getProject, getProjectInstructions } from '../projects/index.ts'
import { listChapterRevisions } from '../revisions/index.ts'
import { errorOf, failureOf } from '../thread-failure.ts'
import { buildImportedChapter } from './chapter-body.ts'
import { previewImport } from './manuscript-import.ts'
import { createSampleNovel, readSampleNovel } from './sample-novel.ts'
import { previewOf, type SplitJob, splitManuscript } from './split-manuscript.ts'
import { importNovel } from './write-novel.ts'

let connection: Connection
// A new database for each test, so queries below can count or read whole tables without a filter.
beforeEach(() => {
  connection = createEmptyAccountDatabase()
})

/**
 * Packs a real DOCX, so these tests also go through the reading of its bytes. A plain string
 * becomes a paragraph, an object can add a heading or children.
 */
async function docxOf(
  ...paragraphs: ConstructorParameters<typeof Paragraph>[0][]
): Promise<ManuscriptSource> {
  const children = paragraphs.map((paragraph) => new Paragraph(paragraph))
  return { format: 'docx', bytes: await Packer.toBuffer(new Document({ sections: [{ children }] })) }
}

const txt = (text: string): ManuscriptSource => ({ format: 'txt', text })
/**
 * What a test passes comes last and so replaces the source or language set here.
 */
const split = (source: ManuscriptSource, more: Partial<SplitJob> = {}) =>
  splitManuscript({ source, language: 'en-US', ...more })
const edit = (title: string, mergeWithPrevious = false) => ({ title, mergeWithPrevious })

// The sizes lie one above what is allowed: 10,000,001 characters or bytes, and 10,001 chapters.
// Headings without any text below them count as empty. Edits must fit the chapters found: “Rain.”
// makes one chapter, so an empty list is outdated, as is a merge of the first chapter, which has
// none before it.
test.each<[string, ManuscriptSource, Partial<SplitJob>?]>([
  ['pattern', txt('Rain.'), { patternSource: '(' }],
  ['empty', txt('Chapter 1\n\nChapter 2')],
  ['empty', await docxOf(' ')],
  ['damaged', txt('Rain.\0')],
  ['damaged', { format: 'docx', bytes: new Uint8Array(99) }],
  ['too_large', txt('x'.repeat(10_000_001))],
  ['too_large', { format: 'docx', bytes: new Uint8Array(10_000_001) }],
  ['too_many_chapters', txt('Chapter 1\nx\n'.repeat(10_001))],
  ['outdated_preview', txt('Rain.'), { chapterEdits: [] }],
  ['outdated_preview', txt('Rain.'), { chapterEdits: [edit('One', true)] }],
  ['outdated_preview', txt('Rain.'), { chapterEdits: [edit('x'.repeat(501))] }],
])('a manuscript is refused as %s', (reason, source, more) => {
  // Compares the code and the reason, not the message, since the reason is what the thread hands
  // on to the page.
  expect(() => split(source, more)).toThrow(expect.objectContaining({ code: 'IMPORT_SPLIT_REFUSED', reason }))
})

/**
 * Makes lines as long as prose: “Rain” grows to 67 characters. Against them “la” and “lo” are
 * short enough to pass for verse, and several layouts below differ in nothing but that length.
 */
const long = (word: string) => `${word} ${'and on '.repeat(9)}`.trim()
const [rain, wind, sea, salt] = ['Rain', 'Wind', 'Sea', 'Salt'].map(long) as [string, string, string, string]

test('what Markdown escapes is read as its author wrote it', () => {
  // A backslash goes where it escapes a mark, and at the end of a line it stands for a break.
  // Before a letter, as in the path, it is text and stays. Asterisks around a word stay too.
  const text = '# 1\\. \\<Rain>\n\n\\- Chào anh\\!\n\n*so* wet,\\\nC:\\dir \\\\ and 3 < 4'
  expect(split({ format: 'md', text })).toMatchObject([
    { title: '1. <Rain>', body: '- Chào anh!\n\n*so* wet,\nC:\\dir \\ and 3 < 4' },
  ])
})

// Lines within a paragraph are joined with a space, in Chinese without one. Two spaces or a
// backslash at the end of a line keep the break. In the last case ten lines stand on either side
// of a single blank one, so each line is its own paragraph and the blank one remains as an empty
// line.
test.each([
  [
    'lines of one paragraph belong together',
    'It rained,\nand the wind\nrose.\n\nShe ran.\nHe did not.',
    ['It rained, and the wind rose.', 'She ran. He did not.'],
  ],
  ['in Chinese, too', '潮水退了，\n她回去了。\n\n灯亮了。', ['潮水退了，她回去了。', '灯亮了。']],
  [
    'but for what says that it ends, and for lists',
    `La la  \nli lo\\\nlu\n\n${rain}\n\n- milk\n- eggs\n\n### Night\n\n${wind}\n${sea}`,
    ['La la', 'li lo', 'lu', rain, '- milk', '- eggs', '### Night', `${wind} ${sea}`],
  ],
  [
    'and where hardly a line is blank',
    `${'Rain.\n'.repeat(9)}Wind.\n\n${'Sea.\n'.repeat(9)}Salt.`,
    [...Array(9).fill('Rain.'), 'Wind.', '', ...Array(9).fill('Sea.'), 'Salt.'],
  ],
])('in Markdown, %s', (_rule, text, lines) => {
  // Splitting the body at line breaks makes an empty entry visible, which is how a gap between
  // scenes appears in the expected lists.
  const [chapter] = split({ format: 'md', text })
  expect(chapter?.body.split('\n')).toEqual(lines)
})

// Both texts begin with the same mark. In the first it encloses fields, which are left out
// together with their marks; in the second it encloses prose, and both marks stay as lines of the
// text.
test.each([
  ['---\ntitle: "Tides: one"\ntags:\n  - sea\n- salt\n\n---\n\nRain.', 'Rain.'],
  ['---\n\nRain.\n\n---\n\nWind.', '---\nRain.\n---\nWind.'],
])('of a Markdown file, only what is no text is left out: %j', (text, body) => {
  // The heading that follows turns all before it into a chapter of its own, called “Opening”.
  const [chapter] = split({ format: 'md', text: `${text}\n\n# One\n\nSea.` })
  expect(chapter).toMatchObject({ title: 'Opening', body })
})

test('a page that means an earlier manuscript never gets the one that took its place', async () => {
  // Holds just the ID and the onGone that this test needs; the cast stands in for the rest of a
  // page.
  const page = { id: 'page', onGone: () => () => {} } as unknown as Page
  // No thread runs here, and none is needed: the manuscript is held before one starts.
  await previewImport(page, { source: txt('Rain.'), language: 'en-US' }).catch(() => {})
  // The ID is not that of the manuscript held for this page. The answer must be a refusal, since a
  // preview of “Rain.” would show the wrong novel.
  await expect(previewImport(page, { sourceId: 'earlier', language: 'en-US' })).rejects.toMatchObject({
    reason: 'outdated_preview',
  })
})

// Exactly at the limit that the refusals above exceed by one. The Chinese character takes three
// bytes in UTF-8, so this text has 30 million bytes and passes because characters are counted. The
// second line checks that a single endless row of marks is still read as one chapter.
test('a Chinese novel of ten million characters is not too large, nor is a line of as many marks', () => {
  expect(split(txt('潮'.repeat(10_000_000)))).toHaveLength(1)
  expect(split(txt('☆'.repeat(10_000_000)))).toHaveLength(1)
})

// An empty entry is a gap between scenes. How many blank lines make one depends on the layout: one
// where each line is a paragraph, two where paragraphs already have a blank line between them,
// three where they have two. Short lines that stand together are kept as a stanza. An indent
// shared by the paragraphs is taken off, so a verse at eight spaces among paragraphs at four keeps
// four.
test.each([
  ['lines', `${rain}\r\n${wind}\r\n\r\n${sea}`, [rain, wind, '', sea]],
  ['blank lines', `${rain}\n\n${wind}\n \n\n${sea}\n\n\n\n${salt}`, [rain, wind, '', sea, '', salt]],
  [
    'blank lines, with a list',
    `${rain}\n\n- a\n- b\n- c\n- d\n\n${wind}`,
    [rain, '- a', '- b', '- c', '- d', wind],
  ],
  [
    'blank lines, with a song',
    `${rain}\n\nla\nlo\n\nli\nlu\n\n${wind}`,
    [rain, 'la', 'lo', '', 'li', 'lu', wind],
  ],
  [
    'lines, with a word alone',
    `${rain}\n${wind}\n\n***\n\n${sea}\n${salt}`,
    [rain, wind, '', '***', '', sea, salt],
  ],
  ['nothing but stanzas', 'la\nlo\n\nli\nlu', ['la', 'lo', '', 'li', 'lu']],
  ['two blank lines each', `${rain}\n\n\n${wind}\n\n\n${sea}\n\n\n\n${salt}`, [rain, wind, sea, '', salt]],
  [
    'wide spaces',
    '\u3000\u3000雨。\n\u3000\u3000风。\n\n\u3000\u3000海。\n“盐”',
    ['雨。', '风。', '', '海。', '“盐”'],
  ],
  ['wide spaces and blank lines', '\u3000\u3000雨。\n\n\u3000\u3000风。\n\n海。', ['雨。', '风。', '海。']],
  ['wide spaces here and there', '雨。\n\u3000\u3000风。\n海。', ['雨。', '\u3000\u3000风。', '海。']],
  ['indents, with verses', `    ${rain}\n        la\n    ${wind}`, [rain, '    la', wind]],
])('paragraphs set apart by %s', (_name, text, lines) => {
  // Each text starts with a byte order mark. None of the expected lines has it, so it must be gone
  // before the layout is judged.
  const [chapter] = split(txt(`\ufeff${text}`))
  expect(chapter?.body.split('\n')).toEqual(lines)
})

test('a short chapter is read like the others, and a long one as it is', () => {
  // Puts numbered headings above the chapters and returns the body of the first, so each case can
  // show how its neighbours change the reading of it.
  const first = (...chapters: string[]) =>
    split(txt(chapters.map((text, at) => `Chapter ${at + 1}\n\n${text}`).join('\n\n')))[0]?.body
  const paragraphs = Array.from({ length: 40 }, () => rain)
  const [close, spaced] = [paragraphs.join('\n'), paragraphs.join('\n\n')]
  // Taken alone, the first chapter would seem to set its paragraphs apart by blank lines. The long
  // one after it has none between its paragraphs, so the blank line here is a gap and stays.
  expect(first(`${rain}\n\n${wind}`, close)).toBe(`${rain}\n\n${wind}`)
  // The other way round: the long chapter has a blank line between all paragraphs, so the one here
  // separates nothing more than paragraphs and goes.
  expect(first(`la\nlo\n\n${wind}`, spaced)).toBe(`la\nlo\n${wind}`)
  // Forty paragraphs are enough for a chapter to be judged by itself. Its blank lines go, although
  // both neighbours are set without any.
  expect(first(spaced, close, close)).toBe(close)
  // Again the chapter's own layout decides: one blank line among forty close paragraphs is a gap,
  // whatever the neighbours do.
  expect(first(`${close}\n\n${sea}`, spaced, spaced)).toBe(`${close}\n\n${sea}`)
  // A short epilogue has one gap between two scenes, and one within.
  expect(first(`${rain}\n\n\n\n${wind}\n\n${sea}`, spaced)).toBe(`${rain}\n\n${wind}\n${sea}`)
  // Half of the paragraphs stand alone: that is no layout.
  const grouped = Array.from({ length: 30 }, () => `${rain}\n\n${wind}\n\n${sea}\n${salt}`).join('\n\n')
  // In each group of four paragraphs two stand alone and two together. Blank lines then follow no
  // rule that could be taken off, and the text comes back unchanged.
  expect(first(grouped, grouped)).toBe(grouped)
})

test('an empty paragraph in a DOCX ends a scene, unless one stands after every paragraph', async () => {
  // Reads the blocks instead of the body, since a DOCX brings its paragraphs with it.
  const linesOf = async (...paragraphs: Parameters<typeof docxOf>) =>
    split(await docxOf(...paragraphs))[0]?.blocks?.map(({ text }) => text)
  // The empty paragraph in the middle is kept, while the one at the end has no scene after it and
  // is dropped.
  expect(await linesOf(rain, wind, '', sea, '')).toEqual([rain, wind, '', sea])
  // One empty paragraph is the usual distance here, so it takes two to end a scene, and they leave
  // one gap. The last two lines follow each other directly and still don't change the rule.
  expect(await linesOf(rain, '', wind, '', '', sea, '', 'la', 'lo')).toEqual([
    rain,
    wind,
    '',
    sea,
    'la',
    'lo',
  ])
})

/**
 * A heading paragraph of the given level. The level picks the constant by name, so 2 becomes
 * HEADING_2.
 */
const word = (text: string, level: 1 | 2 | 3) => ({ text, heading: HeadingLevel[`HEADING_${level}`] })

// Each expected pair is a volume and a chapter title. The volume stands just at the chapter that
// begins it and is undefined at those that follow. Text before the first heading becomes
// “Opening”. A part with text of its own, such as a motto, is a chapter as well as a volume, and a
// part with nothing after it stays a chapter. Lower headings inside a chapter are scenes and don't
// divide it.
test.each<[string, ManuscriptSource, (string | undefined)[][]]>([
  [
    'a text with parts',
    txt(
      'By Wren\nPart One\nChapter 1\nRain.\nChapter 2\nWind.\nPart Two: The Sea\nChapter 3\nSalt.\nPart Three',
    ),
    [
      [undefined, 'Opening'],
      ['Part One', 'Chapter 1'],
      [undefined, 'Chapter 2'],
      ['Part Two: The Sea', 'Chapter 3'],
      [undefined, 'Part Three'],
    ],
  ],
  [
    'a text with a table of contents',
    txt('Contents\nPart One\t3\nChapter 1 ..... 3\nChapter 2\nPart One\nChapter 1\nRain.\nChapter 2\nWind.'),
    [
      [undefined, 'Opening'],
      ['Part One', 'Chapter 1'],
      [undefined, 'Chapter 2'],
    ],
  ],
  [
    'a text whose contents name the same chapters in each part',
    txt(
      'Contents\nPart One\nChapter 1\nPart Two\nChapter 1\nPart One\nChapter 1\nRain.\nPart Two\nChapter 1\nWind.',
    ),
    [
      [undefined, 'Opening'],
      ['Part One', 'Chapter 1'],
      ['Part Two', 'Chapter 1'],
    ],
  ],
  [
    'a text that says each title twice',
    txt('Part One\nChapter 1\n\nChapter 1\nRain.\nChapter 2\n\nChapter 2\nWind.'),
    [
      ['Part One', 'Chapter 1'],
      [undefined, 'Chapter 2'],
    ],
  ],
  [
    'a text with a motto for one of its parts',
    txt('Part One\n“The sea is a door.”\nChapter 1\nRain.\nPart Two\nChapter 2\nWind.'),
    [
      ['Part One', 'Part One'],
      [undefined, 'Chapter 1'],
      ['Part Two', 'Chapter 2'],
    ],
  ],
  [
    'a text whose first part has no name, behind a prologue',
    txt('Prologue\nSalt.\nChapter 1\nRain.\nChapter 2\nWind.\nPART TWO\nChapter 3\nSea.'),
    [
      [undefined, 'Prologue'],
      ['Volume One', 'Chapter 1'],
      [undefined, 'Chapter 2'],
      ['PART TWO', 'Chapter 3'],
    ],
  ],
  [
    'books within parts',
    txt('PART I\n\nBOOK I\n\nChapter 1\n\nRain.\n\nBOOK II\n\nChapter 2\n\nSea.'),
    [
      ['PART I · BOOK I', 'Chapter 1'],
      ['BOOK II', 'Chapter 2'],
    ],
  ],
  [
    'Markdown with volumes',
    { format: 'md', text: '# Rain\n\n## One\n\nA\n\n## Two\n\nB\n\n# Sea\n\n## Three\n\nC' },
    [
      ['Rain', 'One'],
      [undefined, 'Two'],
      ['Sea', 'Three'],
    ],
  ],
  [
    'a Word file with its title above the chapters',
    await docxOf(word('Tides', 1), word('One', 2), 'Rain.', word('Night', 3), word('Two', 2), 'Wind.'),
    [
      [undefined, 'One'],
      [undefined, 'Two'],
    ],
  ],
  [
    'a Word file with its title, and parts above the chapters',
    await docxOf(
      word('Tides', 1),
      word('Part One', 1),
      word('Rain', 2),
      'A',
      word('Part Two', 1),
      word('Sea', 2),
      'B',
    ),
    [
      ['Part One', 'Rain'],
      ['Part Two', 'Sea'],
    ],
  ],
  [
    'a Word file with its title, parts and chapters one below the other, and a prologue',
    await docxOf(
      word('Tides', 1),
      word('Prologue', 2),
      'Salt.',
      word('Part One', 2),
      word('Rain', 3),
      'A',
      word('Wind', 3),
      'B',
      word('Part Two', 2),
      word('Sea', 3),
      'C',
    ),
    [
      [undefined, 'Prologue'],
      ['Part One', 'Rain'],
      [undefined, 'Wind'],
      ['Part Two', 'Sea'],
    ],
  ],
  [
    'a Markdown file in which only the parts are headings',
    {
      format: 'md',
      text: '# Summer\n\nChapter 1\n\nRain.\n\nChapter 2\n\nWind.\n\n# Winter\n\nChapter 3\n\nSea.',
    },
    [
      ['Summer', 'Chapter 1'],
      [undefined, 'Chapter 2'],
      ['Winter', 'Chapter 3'],
    ],
  ],
  [
    'a Markdown file without any',
    { format: 'md', text: 'Chapter 1\n\nRain.\n\nChapter 2\n\nWind.' },
    [
      [undefined, 'Chapter 1'],
      [undefined, 'Chapter 2'],
    ],
  ],
  [
    'a Word file with its title beside the chapters',
    await docxOf(word('Tides', 1), word('Chapter 1', 1), 'Rain.', word('Epilogue', 1), 'Sea.'),
    [
      [undefined, 'Chapter 1'],
      [undefined, 'Epilogue'],
    ],
  ],
  [
    'a Word file with one chapter, in scenes',
    await docxOf(word('Chapter One', 1), word('Morning', 2), 'Rain.', word('Night', 2), 'Wind.'),
    [[undefined, 'Chapter One']],
  ],
  [
    'a Word file whose first chapter alone is in scenes',
    await docxOf(word('Rain', 1), word('Morning', 2), 'A', word('Night', 2), 'B', word('Sea', 1), 'C'),
    [
      [undefined, 'Rain'],
      [undefined, 'Sea'],
    ],
  ],
])('headings with nothing but chapters below them are no chapters: %s', (_name, source, chapters) => {
  // Compares the whole list in order, so a heading too many or a volume at the wrong chapter fails
  // as well.
  expect(split(source).map(({ volume, title }) => [volume, title])).toEqual(chapters)
})

// The last value is the title of the book as the page gives it. A dedication is a title page too,
// but names no book, hence undefined.
test.each<[string, ManuscriptSource, string | undefined]>([
  ['a title page', txt('EMMA\nBy Jane Austen\n\nChapter 1\nRain.\nChapter 2\nWind.'), 'EMMA'],
  ['a dedication', txt('For my mother.\n\nChapter 1\nRain.\nChapter 2\nWind.'), undefined],
  [
    'the title above all chapters',
    { format: 'md', text: '# Tides\n\n*by Wren*\n\n## One\n\nRain.\n\n## Two\n\nWind.' },
    'Tides',
  ],
  [
    'a page in the style of titles, however much it says',
    await docxOf({ text: 'Tides', heading: HeadingLevel.TITLE }, rain.repeat(20), word('One', 1), 'Rain.'),
    'Tides',
  ],
  [
    'a page that was saved from the web',
    await docxOf(
      { children: [new ExternalHyperlink({ link: 'https://a.com', children: [new TextRun('Download')] })] },
      'Tides',
      word('One', 1),
      'Rain.',
    ),
    'Tides',
  ],
])('%s is no chapter, unless its author wants it', (_what, source, book) => {
  // Goes through previewOf because the mark for a title page and the book's name are part of what
  // a preview tells.
  const found = split(source).map(previewOf)
  // Chapters without the mark count as false, and the first one must be the only one that has it.
  expect(found.map(({ isTitlePage = false }) => isTitlePage)).toEqual(found.map((_, at) => at === 0))
  expect(found[0]?.book).toBe(book)
  // Sends back what the preview said, as a page would: the title page is left out and the other
  // chapters keep their titles. The split with these edits must then return all chapters but the
  // first.
  const edits = found.map(({ title, isTitlePage = false }) => ({ ...edit(title), isLeftOut: isTitlePage }))
  expect(split(source, { chapterEdits: edits }).map(({ title }) => title)).toEqual(
    found.slice(1).map(({ title }) => title),
  )
})

test('a novel as Japanese libraries print it has its chapters, and its title is not how a word is read', () => {
  // Writes a number with the notes in ［＃…］ that say how it is set: one for the indent, one that
  // makes it a heading. Only the number may end up in the title.
  const heading = (number: string) => `［＃５字下げ］${number}［＃「${number}」は中見出し］`
  // Five characters a hundred times, so each chapter has 500 characters of text and is no mere
  // line in a list.
  const prose = '雨が降る。'.repeat(100)
  // The second line explains how readings are marked and repeats the title with one. The book must
  // be named after the first line.
  const text = ['坊っちゃん', '（例）坊《ぼ》っちゃん', heading('一'), prose, heading('二'), prose].join('\n')
  const [page, ...chapters] = split(txt(text), { language: 'ja-JP' })
  expect(page).toMatchObject({ isTitlePage: true, book: '坊っちゃん' })
  expect(chapters.map(({ title }) => title)).toEqual(['一', '二'])
})

// The titles have no number or word such as “Chapter”, so they must be recognised by how the
// export sets them. One case has a prologue, which must count as a chapter beside the others.
test.each<[ProjectLanguage, string, string[]]>([
  ['en-US', 'The ferry was late. ', ['The Lamp', 'The Pier']],
  ['en-US', 'The ferry was late. ', ['Prologue', 'The Lamp', 'The Pier']],
  ['zh-CN', '渡船晚了。', ['灯塔', '码头']],
])(
  'a novel that was written as plain text comes back with its chapters (%s)',
  (language, sentence, titles) => {
    // Mixes a very short line, a long paragraph, an empty one and two of ordinary length, so that
    // neither dialogue nor a gap between scenes may be taken for a title.
    const texts = ['“No.”', sentence.repeat(120), '', sentence, sentence]
    const blocks: ExportBlock[] = texts.map((text) => ({ type: 'paragraph', text }))
    const chapters = titles.map((title, at) => ({ id: title, number: at + 1, title, blocks, authorNote: '' }))
    const document: NovelDocument = { title: 'Tides', author: 'Wren', language, chapters }
    // The lines come from the export itself. If its layout changes and the import doesn't follow,
    // this test fails.
    const [page, ...found] = split(txt([...txtLines(document)].join('\n')), { language })
    expect(page).toMatchObject({ isTitlePage: true, book: 'Tides' })
    expect(found.map(({ title }) => title)).toEqual(titles)
  },
)

// Twenty long lines run together make 1,340 characters before the first heading. That is too much
// for a title page, so neither chapter carries the mark.
test('a prologue without a heading is a chapter', () => {
  const found = split(txt(`${rain.repeat(20)}\nChapter 1\nRain.`)).map(previewOf)
  expect(found.map(({ isTitlePage }) => isTitlePage)).toEqual([undefined, undefined])
})

test('a novel comes with its volumes, also when the first chapter of one is merged', () => {
  const source = txt('By Wren\nPart One\nChapter 1\nRain.\nPart Two\nChapter 2\nWind.\nChapter 3\nSea.')
  // The edits match the four chapters in order. “Two” begins the second part and is merged into
  // “One”, so “Part Two” has to move on to “Three”. “Opening” stands before the first part and is
  // placed in it.
  const chapterEdits = [edit('Opening'), edit('One'), edit('Two', true), edit('Three')]
  const chapters = split(source, { chapterEdits }).map(buildImportedChapter)
  const { projectId } = importNovel(connection, { title: 'Tides', language: 'en-US', chapters })
  const contents = getNovelContents(connection, { projectId }).volumes
  expect(
    contents.map(({ volume, chapters: inside }) => [volume.title, inside.map(({ title }) => title)]),
  ).toEqual([
    ['Part One', ['Opening', 'One']],
    ['Part Two', ['Three']],
  ])
})

test('a preview shows how each chapter begins', () => {
  // The emoji takes two units, which gives 119 + 2 + 1 = 122 characters. A cut at 120 would split
  // it in half, so the preview ends before it, at 119.
  const [chapter] = split(txt(`${'a'.repeat(119)}😀b`)).map(previewOf)
  expect(chapter).toEqual({ title: 'Opening', bodyPreview: 'a'.repeat(119), charCount: 122 })
})

/** The text of each chapter of a new novel, a line for each block. */
function textsAfterImport(source: ManuscriptSource, chapterEdits: SplitJob['chapterEdits']) {
  // Without edits split gets undefined and falls back to no options, which differs from an empty
  // list: that one would be refused as outdated.
  const chapters = split(source, chapterEdits && { chapterEdits }).map(buildImportedChapter)
  const { projectId } = importNovel(connection, { title: 'Tides', language: 'en-US', chapters })
  // The plain text has a blank line between blocks, so splitting there gives one entry for each
  // block, and an empty entry for an empty block.
  return listChapters(connection, projectId).map(({ id, title }) => [
    title,
    readChapter(connection, id)?.plainText.split('\n\n'),
  ])
}

test('chapters are renamed and merged, from text', () => {
  const source = txt('Chapter 1\nRain.\n\nWind.\nChapter 2\nChapter 3\nSea.\nSalt.')
  // The title loses its outer spaces. Merged chapters keep theirs as a line in the text, with an
  // empty block before it, so “Two” remains although it has no text.
  expect(textsAfterImport(source, [edit(' One '), edit('Two', true), edit('Three', true)])).toEqual([
    ['One', ['Rain.', '', 'Wind.', '', 'Two', '', 'Three', 'Sea.', 'Salt.']],
  ])
  // The same source without edits: a chapter that has no body can still be read, as a single empty
  // block.
  expect(textsAfterImport(source, undefined)).toEqual([
    ['Chapter 1', ['Rain.', '', 'Wind.']],
    ['Chapter 2', ['']],
    ['Chapter 3', ['Sea.', 'Salt.']],
  ])
})

test('chapters are merged from a DOCX, also into one without text', async () => {
  const manuscript = await docxOf(
    { text: 'One', heading: HeadingLevel.HEADING_1 },
    { text: 'Two', heading: HeadingLevel.HEADING_1 },
    { text: 'Scene', heading: HeadingLevel.HEADING_2 },
    'Rain.',
  )
  // “One” has no text, so nothing precedes the merged title and no empty block is put before it.
  expect(textsAfterImport(manuscript, [edit('One'), edit('Two', true)])).toEqual([
    ['One', ['Two', 'Scene', 'Rain.']],
  ])
  const content = connection.prepare('SELECT content FROM chapters').pluck().get() as string
  // Paragraphs carry no tag and are shown as “p”. The merged title and the scene's heading both
  // arrive as headings, which the plain text above could not show.
  expect(JSON.parse(content).root.children.map(({ tag = 'p' }) => tag)).toEqual(['h1', 'h1', 'p'])
})

test('a page hears of a full disk also when a thread has found it so', () => {
  const full = Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' })
  // structuredClone does what the passage between threads does: it drops the code from an Error.
  // failureOf therefore has to carry it as plain data, and errorOf has to put it back before the
  // page can be told that the disk is full.
  const failed = new LocalDataWriteError(errorOf(structuredClone(failureOf(full))))
  expect(sanitizeError(failed).details).toMatchObject({ storage: 'full' })
})

test('an import that fails leaves nothing behind', () => {
  // The first chapter is sound and the second has a state that is no document, so the failure
  // comes from within the import. The cast lets this past the types.
  const chapters = [{ title: 'One' }, { title: 'Two', body: { yjsState: 7 } }] as never
  const write = () => importNovel(connection, { title: 'Tides', language: 'en-US', chapters })
  // The transaction comes from the caller here, and it is what takes back the rows written before
  // the error.
  expect(() => runInTransaction(connection, write)).toThrow()
  // Adds up three tables, so 0 proves that projects, chapters and sync operations are all empty.
  const count = `SELECT (SELECT count(*) FROM projects) + (SELECT count(*) FROM chapters) + (SELECT count(*) FROM sync_operations)`
  expect(connection.prepare(count).pluck().get()).toBe(0)
})

test.each(PROJECT_LANGUAGES)(
  'the sample novel in %s opens at the chapter with the slip',
  async (language) => {
    // Collects what the sample reports through the port, in place of whatever would otherwise
    // receive it.
    const reviews: Parameters<NovelPorts['recordChapterFindings']>[1][] = []
    // Connected before the sample is created, because the findings are reported during that call.
    const disconnect = connectNovelPorts({ recordChapterFindings: (_, review) => void reviews.push(review) })
    const sample = await readSampleNovel(language)
    const { projectId } = createSampleNovel(connection, language, sample)
    // Taken off again at once, so the next language starts with a list and a port of its own.
    disconnect()

    const chapters = listChapters(connection, projectId)
    // Checks two things together: there are three chapters, and each has more than 300 words.
    expect(chapters.map(({ wordCount }) => wordCount > 300)).toEqual([true, true, true])
    expect(getProject(connection, projectId)).toMatchObject({ language, title: sample.title })
    expect(getProjectInstructions(connection, projectId)?.content).toMatch(/^- .+\n- /)
    // The novel opens at its second chapter, the one that holds the slip.
    expect(getProjectOpenState(connection, projectId)).toMatchObject({
      lastDestination: 'writing',
      lastOpenChapterId: chapters[1]?.id,
    })
    expect(listChapterRevisions(connection, chapters[2]?.id ?? '')).toMatchObject([{ source: 'sample' }])
    const [finding] = reviews[0]?.findings ?? []
    // The evidence points to the first chapter, and the quote is the opening paragraph of the
    // second. The two must match the stored text exactly, so an edit to the sample in one language
    // has to change its finding too.
    expect(finding?.evidence.chapterId).toBe(chapters[0]?.id)
    expect(readChapter(connection, chapters[1]?.id ?? '')?.plainText.split('\n\n')[0]).toBe(finding?.quote)
  },
)
