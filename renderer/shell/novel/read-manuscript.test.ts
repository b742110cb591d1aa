/*
 * Hands made-up files to `readManuscript` and checks the text, the encoding it names, the count of
 * lost characters and the reason for a refusal. Samples in old encodings are kept as base64, since
 * a source file in UTF-8 could not hold their bytes.
 */
import { expect, test } from 'vitest'
import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { readManuscript } from './read-manuscript.ts'

/**
 * Unless a case names a language it is 'en-US', so the Asian samples below must be recognized
 * against that hint.
 */
const read = (name: string, content: Uint8Array | string, language: ProjectLanguage = 'en-US') =>
  readManuscript(new File([content as BlobPart], name), language)
const bytes = (base64: string) => Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))

/**
 * Each code unit becomes two bytes in the order of the machine; a mark is there only if the text
 * brings it.
 */
const utf16 = (text: string) =>
  new Uint8Array(Uint16Array.from(text, (character) => character.charCodeAt(0)).buffer)

test.each([
  ['UTF-8 with a mark', '\ufeff潮。', '潮。'],
  ['UTF-16 with a mark', utf16('\ufeff潮。'), '潮。'],
  ['UTF-16', utf16('Rain and wind, and then the sea.'), 'Rain and wind, and then the sea.'],
  [
    'GB18030',
    bytes('sKLS+MbFtcSz6czrCrCi0vjGxcH0z8LBvda7vKahorDruNfPzNPjus3Su7PpzOvDu7zEtcTQxaGjvKa56cWutvnH78PDo6w='),
    '阿银婆的抽屉',
  ],
  [
    'Shift JIS',
    bytes(
      'i+KCzoKggsyI+IKrj2+CtQqL4oLOgqCCqo5jgrWCvYLMgs2BQYx7gqqT8YlIgsaBQYmWktCCr4LMiPGCqpS8kk2CxoFBiPiCq49vgrWCooLBgs+CooLMgUE=',
    ),
    '銀ばあの引き出し',
  ],
  [
    'EUC-JP',
    bytes(
      'tuSk0KSipM6w+qStvdCktwq25KTQpKKkrLvEpLekv6TOpM+horfcpKzG87GppMihorH2xNKksaTOsPOkrMi+w66kyKGisPqkrb3QpLekpKTDpNGkpKTOoaI=',
    ),
    '銀ばあの引き出し',
  ],
  [
    'EUC-KR',
    bytes(
      'wLrA2iDH0rjTtM/AxyC8rbb4CsC6wNogx9K407TPtMIgtN8gtc4guLa4rr/NILjqxKHBoyC53SC1tiwgsde4rrDtILrOxKHB9iC+ysC6IMbtwfYgx9E=',
    ),
    '은자 할머니의 서랍',
  ],
  [
    'Windows-874',
    bytes(
      'xdTpuarRoaLNp8LSwuC61enCCsLSwuC61enCt9Tpp+Sh6OTH6crNp7XRxyCh0LvUpMPW6KfkyyCh0bqotMvB0sK31ejkwejktOnK6KfN1aHgtefBxdTpuao=',
    ),
    'ลิ้นชักของยายเบี้ย',
  ],
])('a text in %s is read as its author wrote it', async (_name, content, firstLine) => {
  const { source } = await read('Novel.TXT', content)
  // A source without text gives `false` here, which fails the comparison.
  expect('text' in source && source.text.split('\n')[0]).toBe(firstLine)
})

test('few foreign letters are read in the language of the author', async () => {
  const english = new TextEncoder().encode('Debian '.repeat(40))
  // Only four bytes after 280 of plain ASCII are foreign, too few to tell an encoding by
  // themselves; 'ko-KR' decides.
  const { source, encoding } = await read(
    'a.md',
    new Uint8Array([...english, 0xb9, 0xd9, 0xb4, 0xd9]),
    'ko-KR',
  )
  expect(source).toMatchObject({ format: 'md', text: expect.stringMatching(/바다$/) })
  expect(encoding).toBe('EUC-KR')
})

test('a text that was cut off or damaged keeps all that is left of it', async () => {
  const unicode = new TextEncoder().encode('潮水退了。她数到十二。'.repeat(9))
  const cut = await read('a.txt', unicode.subarray(0, -1))
  expect(cut).toEqual({
    source: { format: 'txt', text: `${'潮水退了。她数到十二。'.repeat(9).slice(0, -1)}\ufffd` },
    lostCharacters: 1,
  })
  const line = bytes(
    'sKLS+MbFtcSz6czrCrCi0vjGxcH0z8LBvda7vKahorDruNfPzNPjus3Su7PpzOvDu7zEtcTQxaGjvKa56cWutvnH78PDo6wK',
  )
  // The sample holds a title and a line of text, each with its line break, and is repeated 600
  // times.
  const old = new Uint8Array(line.length * 600)
  for (let at = 0; at < old.length; at += line.length) old.set(line, at)
  old[17] = 0xff
  // Drops the last line break and half of the character before it, so the text is damaged near its
  // start and at its end.
  const { source, encoding, lostCharacters } = await read('a.txt', old.subarray(0, -2), 'zh-CN')
  expect([encoding, lostCharacters]).toEqual(['GB18030', 3])
  // The last piece is the cut line; the one before it is the title of the last copy, which must be
  // whole.
  expect('text' in source && source.text.split('\n').at(-2)).toBe('阿银婆的抽屉')
})

// The 26 line breaks fill the archive's header up to byte 30, where the type is looked for. The
// sizes are one byte over the limits: text may have four times the bytes of a docx.
test.each([
  ['unknown_format', 'novel.doc', 'x'],
  ['unknown_format', 'novel', 'x'],
  ['misnamed', 'novel.txt', 'PK\u0003\u0004'],
  ['misnamed', 'novel.md', '%PDF-1.7'],
  ['misnamed', 'novel.md', '\ufeff<!DOCTYPE html>'],
  ['misnamed', 'novel.txt', '{\\rtf1\\ansi Rain.}'],
  ['misnamed', 'novel.txt', bytes('0M8R4KGxGuEAAAAA')],
  ['misnamed', 'novel.docx', 'Rain.'],
  ['misnamed', 'novel.docx', `PK\u0003\u0004${'\n'.repeat(26)}mimetypeapplication/epub+zip`],
  ['damaged', 'novel.txt', 'a\0\0\0\0b'],
  ['too_large', 'novel.docx', new Uint8Array(10_000_001)],
  ['too_large', 'novel.txt', new Uint8Array(40_000_001)],
])('%s: %s', async (reason, name, content) => {
  await expect(read(name, content)).rejects.toMatchObject({ reason })
})
