/*
 * Packs a novel into an EPUB and returns its bytes. formatNovelAsEpub adds the fixed entries first
 * and then a page for each chapter, whose markup is not made before the archive comes to it. The
 * entries refer to one another by name: chapterFileName gives the manifest, both tables of
 * contents and the archive the same file names, so a change there reaches them together. Titles,
 * the author and the text of the novel pass through escapeXml before they enter the markup.
 */
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { ZipFile } from 'yazl'
import type { ExportBlock, ExportOptions } from '../../../../shared/novel/index.ts'
import { type Env, systemEnv } from '../../../runtime/index.ts'
import { TEXTS } from '../../../texts/index.ts'
import type { DocumentChapter, NovelDocument } from '../novel-document.ts'
import { escapeXml } from './xml-text.ts'

/** An EPUB 3 that older readers find their way through as well. */
export async function formatNovelAsEpub(
  document: NovelDocument,
  { includeChapterTitles = true }: ExportOptions = {},
  env: Env = systemEnv,
): Promise<Uint8Array> {
  // content.opf and toc.ncx must carry the same id, so it is made once here. It comes from env,
  // like the clock, which lets a caller fix both.
  const bookId = env.uuid()
  // toISOString ends in something like "10:20:30.456Z". The first 19 characters reach as far as
  // the seconds, and the Z is put back, because dcterms:modified allows no fractions.
  const modified = `${new Date(env.now()).toISOString().slice(0, 19)}Z`
  const archive = new ZipFile()
  const add = (path: string, text: string, compress = true) =>
    archive.addBuffer(Buffer.from(text), path, {
      compress,
      // Readers look for the media type at one place in the file, and another field would stand there.
      forceDosTimestamp: true,
    })
  // The EPUB container format wants this entry first and uncompressed, so nothing may be added
  // before it.
  add('mimetype', 'application/epub+zip', false)
  add('META-INF/container.xml', containerXml())
  add('OEBPS/content.opf', contentOpf(document, bookId, modified))
  add('OEBPS/nav.xhtml', navXhtml(document))
  add('OEBPS/toc.ncx', tocNcx(document, bookId))
  add('OEBPS/style.css', styleCss())
  for (const [at, chapter] of document.chapters.entries()) {
    // One after the other: thousands that are packed at once take gigabytes.
    archive.addReadStreamLazy(`OEBPS/${chapterFileName(at)}`, { forceDosTimestamp: true }, (pack) =>
      pack(
        null,
        Readable.from([Buffer.from(chapterXhtml(chapter, document.language, includeChapterTitles))]),
      ),
    )
  }
  // Tells yazl that no entry will follow. Without it the output stream would not end, and buffer()
  // would wait forever.
  archive.end()
  return buffer(archive.outputStream)
}

const DECLARATION = '<?xml version="1.0" encoding="utf-8"?>'

/** Counted from 0, named from 1. */
export const chapterFileName = (index: number): string =>
  `chapter-${String(index + 1).padStart(4, '0')}.xhtml`

/**
 * Readers look for this file at a fixed path and learn from it where content.opf is.
 */
const containerXml = () => `${DECLARATION}
<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
  <rootfiles>
    <rootfile full-path="OEBPS/content.opf" media-type="application/oebps-package+xml"/>
  </rootfiles>
</container>
`

/**
 * The manifest names the files, and the spine puts them in reading order through the ids: chap-1
 * stands for chapter-0001.xhtml. The toc attribute of the spine points to the item "ncx" in the
 * same way. An empty author gives an empty string, and thus no creator element.
 */
function contentOpf({ title, author, language, chapters }: NovelDocument, bookId: string, modified: string) {
  const items = chapters.map(
    (_, at) => `<item id="chap-${at + 1}" href="${chapterFileName(at)}" media-type="application/xhtml+xml"/>`,
  )
  const spine = chapters.map((_, at) => `<itemref idref="chap-${at + 1}"/>`)
  return `${DECLARATION}
<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="book-id" xml:lang="${escapeXml(language)}">
  <metadata xmlns:dc="http://purl.org/dc/elements/1.1/">
    <dc:identifier id="book-id">urn:uuid:${bookId}</dc:identifier>
    <dc:title>${escapeXml(title)}</dc:title>
    <dc:language>${escapeXml(language)}</dc:language>
    ${author && `<dc:creator>${escapeXml(author)}</dc:creator>`}
    <meta property="dcterms:modified">${modified}</meta>
  </metadata>
  <manifest>
    <item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/>
    <item id="ncx" href="toc.ncx" media-type="application/x-dtbncx+xml"/>
    <item id="css" href="style.css" media-type="text/css"/>
    ${items.join('\n    ')}
  </manifest>
  <spine toc="ncx">
    ${spine.join('\n    ')}
  </spine>
</package>
`
}

/** One page of the book; its head differs, its body is markup. */
const page = (language: string, head: string, body: string) => `${DECLARATION}
<!DOCTYPE html>
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" lang="${escapeXml(language)}" xml:lang="${escapeXml(language)}">
<head>
<meta charset="utf-8"/>
${head}
</head>
<body>
${body}
</body>
</html>
`

function navXhtml({ language, chapters }: NovelDocument): string {
  // The label is in the language of the novel, which need not be that of the app.
  const { contents } = TEXTS[language].novel
  const links = chapters.map(
    ({ title }, at) => `<li><a href="${chapterFileName(at)}">${escapeXml(title)}</a></li>`,
  )
  const body = `<nav epub:type="toc" id="toc">
<h1>${contents}</h1>
<ol>
${links.join('\n')}
</ol>
</nav>`
  return page(language, `<title>${contents}</title>`, body)
}

/**
 * The table of contents for readers that do not know nav.xhtml. It is a flat list, hence the depth
 * of 1, and playOrder counts from 1.
 */
function tocNcx({ title, chapters }: NovelDocument, bookId: string): string {
  const points = chapters.map(
    (chapter, at) => `<navPoint id="navpoint-${at + 1}" playOrder="${at + 1}">
<navLabel><text>${escapeXml(chapter.title)}</text></navLabel>
<content src="${chapterFileName(at)}"/>
</navPoint>`,
  )
  return `${DECLARATION}
<ncx xmlns="http://www.daisy.org/z3986/2005/ncx/" version="2005-1">
<head>
<meta name="dtb:uid" content="urn:uuid:${bookId}"/>
<meta name="dtb:depth" content="1"/>
<meta name="dtb:totalPageCount" content="0"/>
<meta name="dtb:maxPageNumber" content="0"/>
</head>
<docTitle><text>${escapeXml(title)}</text></docTitle>
<navMap>
${points.join('\n')}
</navMap>
</ncx>
`
}

/**
 * Paragraphs have an indent but no margin, so an empty one stands out as a gap of one line, and
 * this is how the end of a scene is seen.
 */
const styleCss = () => `body { margin: 1em; font-family: serif; }
h1 { font-size: 1.4em; text-align: center; margin: 1.5em 0 1.2em; }
h2, h3, h4, h5, h6 { margin: 1.2em 0 0.6em; }
p { margin: 0; text-indent: 2em; line-height: 1.8; }
`

/**
 * showTitle removes only the visible h1. The title stays in the head, where XHTML requires one,
 * and in both tables of contents.
 */
function chapterXhtml({ title, blocks }: DocumentChapter, language: string, showTitle: boolean): string {
  const head = `<title>${escapeXml(title)}</title>
<link rel="stylesheet" type="text/css" href="style.css"/>`
  const heading = showTitle ? `<h1>${escapeXml(title)}</h1>\n` : ''
  return page(language, head, `<section epub:type="chapter">\n${heading}${blocksToXhtml(blocks)}\n</section>`)
}

/** An empty element has no height, and many readers leave it out. */
const NO_BREAK_SPACE = '\u00a0'

function blocksToXhtml(blocks: readonly ExportBlock[]): string {
  return blocks
    .map((block) => {
      // h1 belongs to the chapter's title, so headings in the text move down by one: level 1
      // becomes h2, and level 6 would be h7 but stays at h6.
      const element = block.type === 'heading' ? `h${Math.min(block.level + 1, 6)}` : 'p'
      return `<${element}>${escapeXml(block.text || NO_BREAK_SPACE)}</${element}>`
    })
    .join('\n')
}
