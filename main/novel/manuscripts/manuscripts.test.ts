import { expect, test } from 'vitest'
import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { archiveOf, docxOf } from './archive-of.ts'
import { parseDocxManuscript, parseReferenceDocument, splitIntoChapters } from './index.ts'

const titlesIn = (language: ProjectLanguage, text: string) =>
  splitIntoChapters(text, { language }).map(({ title }) => title)

test.each<[ProjectLanguage, string[], string[]]>([
  [
    'zh-CN',
    [
      '第一章 风起',
      '第四章 你到底是从什么时候开始骗我的？',
      '第五章出发！',
      '\u3000\u3000第12节',
      '第三章回家',
      '第一百〇八章 归航',
      '第五章：雨停了。',
      '第六章：1998年的雨。',
      '番外 一',
      '楔子',
    ],
    [
      '第七章里到底是谁把那封信带走的？',
      '番外篇一',
      '楔子中',
      '第二节课',
      '第二天',
      '第七章是个重要的章节：它描述了潮水怎样带走码头上的人。',
      '第一章——他最喜欢的一章——写的是海。',
      '第三章：他读了两遍，',
    ],
  ],
  [
    'en-US',
    [
      'Chapter One: The Beginning',
      'Chapter 2 What Now?',
      'BOOK IV',
      'Part twenty-one',
      'Prologue',
      'VOLUME II',
      'CHAPTER III.',
      'CHAPTER 1. Loomings.',
      'CHAPTER IV.—THE STORM AT SEA.',
    ],
    [
      'Chapters of life',
      'Part two was even worse!',
      'Prologues',
      'Chapter first',
      'Part I had forgotten came back to me that night.',
      'part I had forgotten, as the one who had kept it from me all',
      'Chapter 3 he had read twice,',
      'chapter 3. It was dull.',
      'Chapter 3.5 was dull.',
      'Part One — the easy part — was over.',
      'Part 2: Anna would go first,',
    ],
  ],
  ['ja-JP', ['第１２話 潮', '第一〇話', '序章', 'エピローグ'], ['プロローグス', '第二日']],
  ['ko-KR', ['제 3 장', '12화: 바다', '프롤로그'], ['3장면', '에필로그는', '12화 끝. 다음 화에 계속됩니다.']],
  [
    'vi-VN',
    ['CHƯƠNG II', 'Phần 3. Biển', 'Lời mở đầu'],
    ['Chương trình', 'Phần 3x', 'Kết quả là không ai ngủ được.', 'Kết quả thế nào?', 'Kết cục: anh ta thua.'],
  ],
  [
    'th-TH',
    ['บทที่ ๑', 'ตอน 12', 'บทที่ 3 น.ส. มาลี', 'บทส่งท้าย'],
    ['บทเพลง', 'ตอน 5 โมงเย็นเขากลับบ้าน', 'ตอน 10.30 น. เขาตื่นแล้ว'],
  ],
])('in %s a heading is told from prose', (language, headings, prose) => {
  expect(titlesIn(language, headings.join('\n').normalize('NFD'))).toEqual(
    headings.map((line) => line.normalize('NFD').trim()),
  )
  for (const line of prose) expect(titlesIn(language, `1\n${line}`), line).toHaveLength(1)
})

test('what stands around headings is kept', () => {
  const text = '\nBefore.\n\nChapter 1\nChapter 2\n\nRain.\n\nWind.\n'
  const chapters = [
    { title: 'Opening', body: 'Before.', isOpening: true },
    { title: 'Chapter 1', body: '' },
    { title: 'Chapter 2', body: 'Rain.\n\nWind.' },
  ]
  expect(splitIntoChapters(text, { language: 'en-US' })).toEqual(chapters)
  expect(splitIntoChapters('Rain.', { pattern: /tide/m })).toMatchObject([{ title: '序', body: 'Rain.' }])
  expect(splitIntoChapters('x\nHigh tide\ny', { pattern: /tide/m })[1]).toEqual({
    title: 'High tide',
    body: 'y',
  })
})

test('Markdown is cut at its two upper headings, and keeps its marks', () => {
  const text = 'Before.\n\n# One *two*\n\nA **b**.\n\n### Three\n\nFour\n====\n\n```\n# no heading\n```\n'
  expect(splitIntoChapters(text, { markdown: true, language: 'en-US', pattern: /Before/ })).toMatchObject([
    { title: 'Opening', body: 'Before.', isOpening: true },
    { title: 'One *two*', body: 'A **b**.\n\n### Three' },
    { title: 'Four', body: '```\n# no heading\n```' },
  ])
})

const p = (text: string, properties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
const styled = (text: string, style: string) => p(text, `<w:pStyle w:val="${style}"/>`)
const read = (body: string, styles?: string) => parseDocxManuscript(docxOf(body, styles), 'en-US')

test('a DOCX is divided by its outline, also where a style only inherits its place in it', () => {
  const styles = `
    <w:style w:styleId="1"><w:pPr><w:outlineLvl w:val="0"/></w:pPr></w:style>
    <w:style w:styleId="Mine"><w:basedOn w:val="1"/></w:style>
    <w:style w:styleId="Contents"><w:basedOn w:val="1"/><w:pPr><w:outlineLvl w:val="9"/></w:pPr></w:style>
    <w:style w:styleId="a"><w:basedOn w:val="b"/></w:style><w:style w:styleId="b"><w:basedOn w:val="a"/></w:style>`
  const body =
    styled('Contents', 'Contents') +
    styled('One', 'Mine') +
    styled('Scene', 'heading 2') +
    styled('Rain &amp; wind.', 'a') +
    p('Two', '<w:outlineLvl w:val="0"/>') +
    styled('Three', '1')
  expect(read(body, styles)).toMatchObject([
    { title: 'Opening', body: 'Contents', blocks: [{ type: 'paragraph', text: 'Contents' }] },
    {
      title: 'One',
      body: 'Scene\n\nRain & wind.',
      blocks: [
        { type: 'heading', tag: 'h1', text: 'Scene' },
        { type: 'paragraph', text: 'Rain & wind.' },
      ],
    },
    { title: 'Two', body: '', blocks: [] },
    { title: 'Three', body: '', blocks: [] },
  ])
})

test('each paragraph of a DOCX gives its own text once, as the author sees it', () => {
  const box = `<w:txbxContent>${p('In the box.')}</w:txbxContent>`
  const body = `
    <w:p><w:pPr><w:tabs><w:tab w:val="left"/></w:tabs><w:pPrChange><w:pPr><w:pStyle w:val="Heading1"/></w:pPr></w:pPrChange></w:pPr>
      <w:r><w:t>Around </w:t><mc:AlternateContent><mc:Choice>${box}</mc:Choice><mc:Fallback>${box}</mc:Fallback></mc:AlternateContent></w:r>
      <w:del><w:r><w:delText>gone</w:delText></w:r></w:del><w:ins><w:r><w:t>it.</w:t><w:br/><w:t>Next</w:t><w:tab/><w:t>line.</w:t></w:r></w:ins>
    </w:p>
    <w:p><w:moveFrom><w:r><w:t>Moved.</w:t></w:r></w:moveFrom></w:p>
    <w:tbl><w:tr><w:tc>${p('A cell.')}</w:tc></w:tr></w:tbl>
    <w:p><w:moveTo><w:r><w:t>Moved.</w:t></w:r></w:moveTo></w:p>`
  expect(read(body)[0]).toMatchObject({
    title: 'Opening',
    body: 'Around it.\nNext\tline.\n\nIn the box.\n\nA cell.\n\nMoved.',
  })
})

test('a DOCX with paragraphs inside of each other, however deep, is read at once', () => {
  const count = 200_000
  const nested = docxOf('<w:p><w:t>a</w:t>'.repeat(count) + '</w:p>'.repeat(count))
  expect(parseDocxManuscript(nested, 'en-US')[0]?.blocks).toHaveLength(count)
}, 20_000)

test('a DOCX whose titles have no style is divided by what they say', () => {
  const titles = (language: ProjectLanguage, ...texts: string[]) =>
    parseDocxManuscript(docxOf(texts.map((text) => p(text)).join('')), language).map(({ title }) => title)
  expect(titles('en-US', 'By Wren', 'Chapter One', 'Rain.', '', 'Epilogue', 'Sea.')).toEqual([
    'Opening',
    'Chapter One',
    'Epilogue',
  ])
  expect(titles('zh-CN', 'Chapter One', '雨。')).toEqual(['序'])
})

const reference = (id: number) => `<w:p><w:r><w:t>Rain.</w:t><w:footnoteReference w:id="${id}"/></w:r></w:p>`

test.each([
  ['notes follow their chapter', reference(7) + p('Wind.'), ['Rain.[1]', 'Wind.', '', '[1] Cold rain.']],
  ['notes that are gone leave no mark', reference(8), ['Rain.']],
  [
    'a paragraph goes on where its end was deleted',
    p('Rain ', '<w:rPr><w:del w:id="1"/></w:rPr>') + p('and wind.'),
    ['Rain and wind.'],
  ],
  ['a large first letter begins its word', p('R', '<w:framePr w:dropCap="drop"/>') + p('ain.'), ['Rain.']],
  [
    'a paragraph that was deleted whole leaves no room',
    `${p('Rain.')}<w:p><w:pPr><w:rPr><w:del/></w:rPr></w:pPr><w:del><w:r><w:t>x</w:t></w:r></w:del></w:p>${p('Wind.')}`,
    ['Rain.', 'Wind.'],
  ],
  [
    'a reading aid stands behind its word',
    '<w:p><w:ruby><w:rt><w:r><w:t>しお</w:t></w:r></w:rt><w:rubyBase><w:r><w:t>潮</w:t></w:r></w:rubyBase></w:ruby><w:t>だ</w:t></w:p>',
    ['潮（しお）だ'],
  ],
  [
    'signs of symbol fonts',
    '<w:p><w:t>Rain </w:t><w:sym w:font="Wingdings" w:char="F04A"/><w:sym w:font="Symbol" w:char="F0AE"/><w:sym w:font="Arial" w:char="2042"/><w:sym w:font="Odd" w:char="F021"/></w:p>',
    ['Rain ☺→⁂□'],
  ],
  ['no table of contents', styled('One 7', 'TOC1') + p('Rain.'), ['Rain.']],
  [
    'room between scenes, not in tables',
    `${p('Rain.')}${p('')}<w:tbl>${p('Wind.')}${p('')}</w:tbl>${p('Sea.')}`,
    ['Rain.', '', 'Wind.', 'Sea.'],
  ],
])('of a DOCX: %s', async (_what, body, texts) => {
  const notes =
    '<w:footnote w:id="7"><w:p><w:r><w:t>Cold</w:t></w:r></w:p><w:p><w:r><w:t>rain.</w:t></w:r></w:p></w:footnote>'
  const bytes = docxOf(body, undefined, notes)
  const [chapter] = parseDocxManuscript(bytes, 'en-US')
  expect(chapter?.blocks?.map(({ text }) => text)).toEqual(texts)
  const handedOver = await parseReferenceDocument({ name: 'a.docx', bytes })
  expect(handedOver.chapters[0]?.body).toBe(texts.filter(Boolean).join('\n\n'))
})

test.each([
  ['document_too_large', new Uint8Array(10_000_001)],
  ['invalid_document', Buffer.from('This is no archive at all.')],
  ['invalid_document', archiveOf([{ name: 'word/document.xml', content: '<w:body/>' }])],
  ['invalid_document', docxOf('<w:p>')],
  ['unsafe_archive', docxOf('<!DOCTYPE x [<!ENTITY a "b">]>')],
  ['empty_document', docxOf(p(' '))],
])('a damaged DOCX is refused: %s', (code, bytes) => {
  expect(() => parseDocxManuscript(bytes, 'en-US')).toThrow(code)
})

test('a DOCX that was saved in a browser has its parts under numbered names', () => {
  const reference = '<w:p><w:t>Rain.</w:t><w:footnoteReference w:id="7"/></w:p>'
  const bytes = archiveOf([
    { name: '[Content_Types].xml', content: '<Types/>' },
    {
      name: 'word/document2.xml',
      content: `<w:document><w:body>${styled('One', 'a')}${reference}</w:body></w:document>`,
    },
    {
      name: 'word/styles2.xml',
      content: '<w:styles><w:style w:styleId="a"><w:outlineLvl w:val="0"/></w:style></w:styles>',
    },
    {
      name: 'word/footnotes2.xml',
      content: '<w:footnotes><w:footnote w:id="7"><w:t>Cold.</w:t></w:footnote></w:footnotes>',
    },
  ])
  expect(parseDocxManuscript(bytes, 'en-US')).toMatchObject([{ title: 'One', body: 'Rain.[1]\n\n[1] Cold.' }])
})

const page = (body: string) =>
  `<?xml version="1.0"?><!DOCTYPE html><html><head><title/></head><body>${body}</body></html>`

function bookOf(
  pages: string[],
  { items = '', spine = '', packagePath = 'OEBPS/book.opf', locked = '', role = '', contents = '' } = {},
) {
  const pageItems = pages.map(
    (_, at) => `<item id="p${at}" href="text/p%20${at}.xhtml#a" media-type="application/xhtml+xml"/>`,
  )
  const pageRefs = pages.map((_, at) => `<itemref idref="p${at}" ${at === 0 ? role : ''}/>`)
  return archiveOf([
    { name: 'mimetype', content: 'application/epub+zip', method: 0 },
    {
      name: 'META-INF/container.xml',
      content: `<container><rootfile full-path="${packagePath}"/></container>`,
    },
    {
      name: 'OEBPS/book.opf',
      content: `<package><manifest>${items}${pageItems.join('')}</manifest><spine>${spine}${pageRefs.join('')}</spine></package>`,
    },
    ...(locked
      ? [
          {
            name: 'META-INF/encryption.xml',
            content: `<encryption><CipherReference URI="${locked}"/></encryption>`,
          },
        ]
      : []),
    { name: 'OEBPS/toc.ncx', content: contents },
    ...pages.map((body, at) => ({ name: `OEBPS/text/p ${at}.xhtml`, content: page(body) })),
  ])
}

test('an EPUB is read in the order of its spine, without what is no text', async () => {
  const bytes = bookOf(
    [
      '<h1>One</h1><script>no()</script><p>Rain.<br/>Wind.</p><p>Sea.</p>',
      '<p>No heading.</p>',
      '<h2>Empty</h2>',
    ],
    {
      items:
        '<item id="nav" href="nav.xhtml" properties="scripted nav" media-type="application/xhtml+xml"/><item id="ad" href="ad" media-type="image/png"/>',
      spine: '<itemref idref="nav"/><itemref idref="ad" linear="no"/>',
    },
  )
  const { chapters, ...rest } = await parseReferenceDocument({ name: 'The.Sea.EPUB', bytes })
  expect(chapters).toEqual([
    { title: 'One', body: 'Rain.\nWind.\n\nSea.' },
    { title: 'Section 2', body: 'No heading.' },
  ])
  expect(rest).toMatchObject({ format: 'epub', parserVersion: '2', structure: 'chapters' })
})

test('a book that is handed over reads as it is seen, whatever its source looks like', async () => {
  const page = `<h1>The
    Ferry</h1><div>A
    boat<h5>At night</h5><table><tr><td>Ferry</td><td>A boat</td></tr></table>
    <p><ruby>阿<rt>あ</rt></ruby><ruby>銀<rp>(</rp><rt>ぎん</rt></ruby>婆は、
    川を&#173;渡る。　「え」<br/>
    &#160;Rain.<a href="#n"><sup>12</sup></a></p></div>`
  const { chapters } = await parseReferenceDocument({ name: 'a.epub', bytes: bookOf([page]) })
  expect(chapters).toEqual([
    {
      title: 'The Ferry',
      body: 'A boat\n\nAt night\n\nFerry\n\nA boat\n\n阿銀婆は、川を渡る。　「え」\nRain.[12]',
    },
  ])
})

test('a book is read with its notes behind it, whatever a reader can do without', async () => {
  const bytes = bookOf(['<h3>Notes</h3><p>Of the tide.</p>', '<h1>One</h1><p>Rain.</p>'], {
    items:
      '<item id="cover" href="cover.svg" media-type="image/svg+xml"/><item id="gone" href="gone.html" media-type="text/html"/>',
    spine: '<itemref idref="cover"/><itemref idref="gone"/>',
    role: 'linear="no"',
  })
  const { chapters } = await parseReferenceDocument({ name: 'a.epub', bytes })
  expect(chapters).toEqual([
    { title: 'One', body: 'Rain.' },
    { title: 'Notes', body: 'Of the tide.' },
  ])
})

test('whoever asks for it reads a book as the first version did, letter by letter', async () => {
  const page = '<h2><ruby>階段<rt>かいだん</rt></ruby></h2><h5>夜</h5>雨。\n<p>海。</p>'
  const job = { name: 'a.epub', bytes: bookOf([page]), asFirst: true }
  expect(await parseReferenceDocument(job)).toMatchObject({
    parserVersion: '1',
    chapters: [{ title: '階段かいだん', body: '夜雨。\n海。' }],
  })
})

test('a book says its title and its author, in the encoding that its pages have', async () => {
  const page = Buffer.from(
    '<?xml version="1.0" encoding="windows-1252"?><p>Caf\xe9 \x96 1 \x80.</p>',
    'latin1',
  )
  const bytes = archiveOf([
    { name: 'META-INF/container.xml', content: '<container><rootfile full-path="b.opf"/></container>' },
    {
      name: 'b.opf',
      content: `<!DOCTYPE package PUBLIC "-//Old//DTD//EN" "a.dtd"><package><metadata><dc:title>The
        Ferry</dc:title><dc:creator>Ann Lee</dc:creator><dc:creator>Drawn by Bo</dc:creator></metadata><manifest>
        <item id="p" href="p.html" media-type="text/html"/></manifest><spine><itemref idref="p"/></spine></package>`,
    },
    { name: 'p.html', content: page },
  ])
  expect(await parseReferenceDocument({ name: 'a.epub', bytes })).toMatchObject({
    title: 'The Ferry',
    author: 'Ann Lee',
    chapters: [{ body: 'Café – 1 €.' }],
  })
})

test.each<[string, string[], string[]]>([
  [
    'several on a page, below their part',
    ['<h1>Part One</h1><p>1912</p><h2>Chapter 1</h2>a<h3>1</h3>b<h3>2</h3>c<h2>Chapter 2</h2>d'],
    ['Part One: 1912', 'Chapter 1: a 1 b 2 c', 'Chapter 2: d'],
  ],
  ['below their part, by number alone', ['<h1>Part One</h1><h2>1</h2>a<h2>2</h2>b'], ['1: a', '2: b']],
  [
    'below their part, by name alone',
    ['<h1>Part One</h1><h2>The Years of Salt</h2><h3>The Storm</h3>a<h3>The Calm</h3>b'],
    ['Part One: The Years of Salt', 'The Storm: a', 'The Calm: b'],
  ],
  [
    'without a number among those that have one',
    ['<h2>Chapter 1</h2><h2>The Storm</h2>a<h2>Chapter 2</h2>b<h2>Epilogue</h2>c'],
    ['Chapter 1: The Storm a', 'Chapter 2: b', 'Epilogue: c'],
  ],
  ['called in their first line as no table of contents does', ['<p>Chapter 4</p><p>a</p>'], ['Chapter 4: a']],
  ['scenes that have numbers', ['<h2>The Storm</h2><h3>1</h3>a<h3>2</h3>b'], ['The Storm: 1 a 2 b']],
  [
    'named by the table of contents alone',
    ['<p>a</p>', '<div role="navigation"><h3>Navigation</h3></div><h1>The Sea</h1>b', '<p>c</p>'],
    ['Chapter 1: a', 'The Sea: b', 'Section 3: c'],
  ],
])('the chapters of a book: %s', async (_, pages, chapters) => {
  const table =
    '<navPoint><navLabel><text>More books</text></navLabel><content src="https://a.com/"/></navPoint><navPoint><navLabel><text>Chapter 1</text></navLabel><content src="text/p%200.xhtml#a"/></navPoint>'
  const printed =
    '<pageList><pageTarget><navLabel><text>17</text></navLabel><content src="text/p%202.xhtml"/></pageTarget></pageList>'
  const bytes = bookOf(pages, {
    items: '<item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>',
    // The first page is named again for one of its parts.
    spine: '<itemref idref="p0"/>',
    contents: `<!DOCTYPE ncx PUBLIC "a" "b"><ncx>${table}${printed}</ncx>`,
  })
  const read = (await parseReferenceDocument({ name: 'a.epub', bytes })).chapters
  expect(read.map(({ title, body }) => `${title}: ${body.replace(/\s+/g, ' ')}`)).toEqual(chapters)
})

test('a page without a heading is called as the table of contents says, or the first one as its book', async () => {
  const bytes = bookOf(['<p>Botchan, by Soseki</p>', '<p>　一</p><p>雨。</p>'], {
    items: '<title>Botchan</title><item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>',
    contents:
      '<ncx><navPoint><navLabel><text>一</text></navLabel><content src="text/p%201.xhtml"/></navPoint></ncx>',
  })
  expect((await parseReferenceDocument({ name: 'a.epub', bytes })).chapters).toEqual([
    { title: 'Botchan', body: 'Botchan, by Soseki' },
    { title: '一', body: '雨。' },
  ])
})

test('where no title is marked, the table of contents divides a page', async () => {
  const point = (title: string, place: string) =>
    `<navPoint><navLabel><text>${title}</text></navLabel><content src="text/p%200.xhtml#${place}"/></navPoint>`
  const text =
    '<p>For Ann</p><p id="a">One</p><p>Rain.</p><div id="b"><p>Two</p><p>Wind.</p></div><a id="c"></a>Sea.'
  const bytes = bookOf([text], {
    items: '<item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>',
    contents: `<ncx>${point('One', 'a')}${point('Two', 'b')}${point('Three', 'c')}</ncx>`,
  })
  expect((await parseReferenceDocument({ name: 'a.epub', bytes })).chapters).toEqual([
    { title: 'Section 1', body: 'For Ann' },
    { title: 'One', body: 'Rain.' },
    { title: 'Two', body: 'Wind.' },
    { title: 'Three', body: 'Sea.' },
  ])
})

test('a book with locked fonts is read, and one with a locked page is not', async () => {
  const read = (locked: string) =>
    parseReferenceDocument({ name: 'a.epub', bytes: bookOf(['<p>Rain.</p>'], { locked }) })
  expect(await read('OEBPS/fonts/serif.otf')).toMatchObject({ chapters: [{ body: 'Rain.' }] })
  await expect(read('OEBPS/text/p%200.xhtml')).rejects.toThrow('encrypted_document')
})

const utf16 = Buffer.from('\ufeff第一章\r\n潮。', 'utf16le')

test('the same chapters have the same hash, whatever file they come from', async () => {
  const files = [
    { name: 'a.txt', bytes: utf16 },
    { name: 'b.md', bytes: Buffer.from('# 第一章\n潮。') },
    { name: 'c.txt', bytes: Buffer.from('序\n第一章\n潮。'), patternSource: '^第' },
  ]
  const [one, two, three] = await Promise.all(files.map((file) => parseReferenceDocument(file)))
  // Computed with sha256sum from [{"title":"第一章","body":"潮。"}].
  expect(one?.contentHash).toBe('65d414f1dd331a354e4e31b36f8fe1f0f80cc4cc5312eca80c19a52e97292a76')
  expect(two?.contentHash).toBe(one?.contentHash)
  expect(three?.chapters.map(({ title }) => title)).toEqual(['序', '第一章'])
})

test('a book in Markdown says nothing of its escapes', async () => {
  const bytes = Buffer.from('# 1\\. The Lamp\n\nA \\* star.')
  const { chapters } = await parseReferenceDocument({ name: 'a.md', bytes })
  expect(chapters).toEqual([{ title: '1. The Lamp', body: 'A * star.' }])
})

test('a book is read in whatever encoding it has come', async () => {
  const old = 'b5dad2bbd5c20ab3c2c3c0c0f6cbb5a3acb4acbfbfb0b6b5c4cab1baf2c3bbd3d0d2bbb8f6c8cbbfb4cbfba1a3'
  const read = async (bytes: Buffer) =>
    (await parseReferenceDocument({ name: 'a.txt', bytes })).chapters.map(({ title, body }) => [title, body])
  expect(await read(Buffer.from(old, 'hex'))).toEqual([['第一章', '陈美丽说，船靠岸的时候没有一个人看他。']])
  expect(await read(utf16.subarray(2))).toEqual([['第一章', '潮。']])
})

test.each([
  ['unsupported_format', 'a.pdf', Buffer.from('x')],
  ['unsupported_format', 'a.docx', Buffer.from('  %PDF-1.7')],
  ['unsupported_format', 'a.docx', Buffer.from('d0cf11e0a1b11ae1', 'hex')],
  ['invalid_document', 'a.txt', docxOf('')],
  ['invalid_document', 'a.txt', Buffer.from(Array.from({ length: 999 }, (_, at) => (at * at * 7) % 251))],
  ['invalid_document', 'a.txt', Buffer.from('a\0b')],
  ['empty_document', 'a.txt', Buffer.from('第一章')],
  [
    'invalid_document',
    'a.epub',
    bookOf([], { items: '<item id="i" href="i" media-type="image/png"/>', spine: '<itemref idref="i"/>' }),
  ],
  ['unsafe_archive', 'a.epub', bookOf([''], { packagePath: '../book.opf' })],
  [
    'unsafe_archive',
    'a.epub',
    bookOf([''], {
      items: '<item id="i" href="../../i" media-type="text/html"/>',
      spine: '<itemref idref="i"/>',
    }),
  ],
])('%s: %s', async (code, name, bytes) => {
  await expect(parseReferenceDocument({ name, bytes })).rejects.toMatchObject({ code })
})

test('a book may not have more than its limits', async () => {
  const job = { name: 'a.txt', bytes: Buffer.from('第一章\n潮。\n第二章\n风。') }
  await expect(parseReferenceDocument(job, { maxChapters: 1 })).rejects.toThrow('document_too_large')
  await expect(parseReferenceDocument(job, { maxTextChars: 3 })).rejects.toThrow('document_too_large')
  await expect(parseReferenceDocument(job, { maxInputBytes: 9 })).rejects.toThrow('document_too_large')
})
