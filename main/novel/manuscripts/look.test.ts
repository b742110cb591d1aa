import { expect, test } from 'vitest'
import { docxOf } from './archive-of.ts'
import { parseDocxManuscript } from './index.ts'

const STYLES = `
  <w:style w:styleId="Hervorhebung"><w:name w:val="Emphasis"/><w:rPr><w:i/></w:rPr></w:style>
  <w:style w:styleId="Strong"><w:name w:val="Strong"/><w:rPr><w:b/></w:rPr></w:style>
  <w:style w:styleId="Letter"><w:basedOn w:val="Hervorhebung"/></w:style>
  <w:style w:styleId="Heading4"><w:name w:val="heading 4"/><w:pPr><w:outlineLvl w:val="3"/></w:pPr><w:rPr><w:i/></w:rPr></w:style>`
const run = (look: string, text = 'Rain') => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`
const field = (code: string) => `<w:r><w:instrText>${code}</w:instrText></w:r>${run('')}`

test.each<[boolean, string, string]>([
  [true, 'italics', run('<w:i/>')],
  [true, 'a style for emphasis', run('<w:rStyle w:val="Hervorhebung"/>')],
  [true, 'a paragraph in italics', `<w:pPr><w:pStyle w:val="Letter"/></w:pPr>${run('')}`],
  [true, 'a link of Word', `<w:hyperlink r:id="rId1">${run('')}</w:hyperlink>`],
  [true, 'a link', field(' HYPERLINK "https://a.com" ')],
  [true, 'an older link', `<w:fldSimple w:instr="HYPERLINK https://a.com">${run('')}</w:fldSimple>`],
  [true, 'a picture', '<w:r><w:drawing><pic:pic/></w:drawing></w:r>'],
  [false, 'bold type', run('<w:rStyle w:val="Strong"/>')],
  [false, 'emphasis taken back', run('<w:rStyle w:val="Hervorhebung"/><w:i w:val="0"/>')],
  [false, 'a blank in italics', run('<w:i/>', ' ') + run('')],
  [false, 'a small heading', `<w:pPr><w:pStyle w:val="Heading4"/></w:pPr>${run('')}`],
  [false, 'a link within the book', field(' HYPERLINK \\l "_Toc1" ')],
])('an author hears (%s) that the text alone is imported: %s', (isTold, _case, content) => {
  const chapters = parseDocxManuscript(docxOf(`<w:p>${content}</w:p><w:p>${run('')}</w:p>`, STYLES), 'en-US')
  expect(chapters.some(({ hasLook }) => hasLook)).toBe(isTold)
})
