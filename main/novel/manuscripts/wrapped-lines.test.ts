/*
 * Checks joinWrappedLines from both sides: text that was broken at sixty columns must come back as
 * whole paragraphs, while text whose line ends belong to it must come back unchanged. The wrapped
 * helper breaks the same constants that the expected results are built from, so the first group of
 * cases is a round trip.
 */
import { expect, test } from 'vitest'
import { joinWrappedLines } from './index.ts'

/** Breaks a text where a page of sixty columns ends: at blanks, or after any character. */
function wrapped(text: string, indent = '', isAnywhere = !text.includes(' ')): string {
  // Characters from U+2E80 upwards count as two columns, so thirty Chinese characters fill a line
  // of sixty.
  const widthOf = (line: string) => line.length + (line.match(/[\u2e80-\uffff]/g)?.length ?? 0)
  const lines = [indent]
  for (const piece of text.split(isAnywhere ? '' : /(?<= )/)) {
    const line = lines.at(-1)!
    // The blank at the end of a piece does not count towards the sixty columns, and the return
    // takes it off.
    if (widthOf((line + piece).trimEnd()) > 60) lines.push(piece)
    else lines[lines.length - 1] = line + piece
  }
  return lines.map((line) => line.trimEnd()).join('\n')
}

const rain =
  'It had rained since the morning, and nobody on the island went out who had no letters to carry. '
const story = [rain.repeat(3).trim(), 'Wren did.', `“${rain.repeat(2).trim()}”`]
const tide = '潮水退了她沿着沙洲走回去数到了六百四十步记下了'
const chinese = [`${tide.repeat(4)}。`, '“走吧。”', `${tide.repeat(5)}。`]

test.each([
  ['blank lines between paragraphs', story.map((text) => wrapped(text)).join('\n\n'), story.join('\n\n')],
  [
    'indents',
    story.map((text) => wrapped(text, '   ')).join('\n'),
    story.map((text) => `   ${text}`).join('\n'),
  ],
  [
    'indents, in Chinese',
    chinese.map((text) => wrapped(text, '\u3000\u3000')).join('\n'),
    chinese.map((text) => `\u3000\u3000${text}`).join('\n'),
  ],
  [
    'a song in it',
    `${wrapped(rain.repeat(4).trim())}\n\nLa la\nla di da\n\n> ${wrapped(rain.trim()).replaceAll('\n', '\n> ')}`,
    `${rain.repeat(4).trim()}\n\nLa la\nla di da\n\n> ${rain.trim()}`,
  ],
])('lines that were broken at the edge of a page are joined: %s', (_name, text, joined) => {
  expect(joinWrappedLines([text])).toEqual([joined])
})

test.each([
  [
    'paragraphs of any length',
    Array.from({ length: 20 }, (_, at) => rain.repeat(3).slice(0, 40 + at * 9)).join('\n'),
  ],
  ['verses of one length', `${tide.slice(0, 15)}，${tide.slice(0, 15)}。\n`.repeat(20).trim()],
  [
    'Korean that was broken inside its words',
    wrapped('비가 내린 뒤로 아무도 섬에서 나오지 않았다. '.repeat(15).trim(), '', true),
  ],
  ['few lines', wrapped(rain.repeat(2).trim())],
])('lines that somebody has ended stay: %s', (_name, text) => {
  expect(joinWrappedLines([text])).toEqual([text])
})

test('a line of Markdown may say that it ends', () => {
  // No blank line stands in this text, so even as Markdown it is joined only after a page width
  // has been found. The backslash then keeps the first break alone.
  const text = wrapped(rain.repeat(5).trim())
  const [first = '', ...rest] = text.split('\n')
  const ended = [`${first}\\`, ...rest].join('\n')
  expect(joinWrappedLines([ended], true)).toEqual([`${first}\\\n${rest.join(' ')}`])
})
