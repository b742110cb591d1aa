import { expect, test } from 'vitest'
import { decodeAnyText } from './decode-text.ts'

test('Japanese from old mails is read', async () => {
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
