/*
 * Feeds decodeAnyText raw bytes in older encodings and checks the text and the encoding it
 * reports, or just the beginning of a long text.
 */
import { expect, test } from 'vitest'
import { decodeAnyText } from './decode-text.ts'

test('Japanese from old mails is read', async () => {
  // These bytes are all ASCII and would pass as UTF-8 unchanged; the escape followed by "$" is
  // what puts iso-2022-jp first.
  const bytes = new TextEncoder().encode('\u001b$B6d$P$"\u001b(B, 3')
  expect(await decodeAnyText(bytes, 'ja-JP')).toMatchObject({ text: '銀ばあ, 3', encoding: 'iso-2022-jp' })
})

test('old Western texts keep their quotes and dashes', async () => {
  // "C’était l’été – “enfin” dit-elle, très émue." as Windows has saved it.
  const bytes = Buffer.from(
    'C\x92\xe9tait l\x92\xe9t\xe9 \x96 \x93enfin\x94 dit-elle, tr\xe8s \xe9mue.',
    'latin1',
  )
  expect(await decodeAnyText(bytes, 'en-US')).toMatchObject({
    text: 'C’était l’été – “enfin” dit-elle, très émue.',
    encoding: 'windows-1252',
  })
})

test('a few foreign lines before a long English text are read', async () => {
  const line = [0xb3, 0xc2, 0xc3, 0xc0, 0xc0, 0xf6, 0xcb, 0xb5, 0xc4, 0xe3, 0xba, 0xc3, 0x0a]
  const english = new TextEncoder().encode('The tide went out.\n'.repeat(5000))
  // The 260 foreign bytes fall in the first piece shown to the detector; the later pieces are
  // plain English and are skipped, so they can't lower its confidence.
  const bytes = Uint8Array.from([...Array.from({ length: 20 }, () => line).flat(), ...english])
  expect((await decodeAnyText(bytes, 'zh-CN'))?.text).toMatch(/^陈美丽说你好\n/)
})
