import { expect, test } from 'vitest'
import { behindText } from './spoken.ts'

test.each([
  ['', ' Hello. ', 'Hello.'],
  ['Hello.', 'How are you?', ' How are you?'],
  ['Hello. ', 'How are you?', 'How are you?'],
  ['你好。', '怎么样', '怎么样'],
  ['信上说：“', '别来。', '别来。'],
  ['안녕하세요.', '저는', ' 저는'],
  ['Hello.', '  ', ''],
])('behind “%s” comes “%s” as “%s”', (before, spoken, written) => {
  expect(behindText(before, spoken)).toBe(written)
})
