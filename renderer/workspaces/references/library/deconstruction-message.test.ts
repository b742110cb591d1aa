import { expect, test } from 'vitest'
import { deconstructionMessage, publicAddressOf } from './deconstruction-message.ts'

const t = (key: string, values = {}) => [key.split('.').at(-1), ...Object.values(values)].join(' ')

test('a message names what is known of a book, and points at it', () => {
  const book = { kind: 'web', url: 'https://a.example/1', title: ' ', bookAuthor: 'Ann ' } as const
  expect(deconstructionMessage(book, ' ', t as never)).toEqual({
    text: '/deconstruct\nauthor Ann\nsource https://a.example/1',
    references: [{ type: 'deconstruction', url: 'https://a.example/1', label: 'label' }],
  })
})

test.each([
  [' http://a.example/书 ', 'http://a.example/%E4%B9%A6'],
  ['a.example/1', undefined],
  ['ftp://a.example/1', undefined],
  ['https://me@a.example/1', undefined],
  ['https://me:word@a.example/1', undefined],
  [`https://a.example/${'1'.repeat(2048)}`, undefined],
])('of %j the address is %j', (text, address) => expect(publicAddressOf(text)).toBe(address))
