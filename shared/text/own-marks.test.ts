/*
 * Runs withMarksOf over a table of texts and compares the signs it sets with those of the text
 * around them.
 */
import { expect, test } from 'vitest'
import { withMarksOf } from './own-marks.ts'

// A row holds the text around, the written one and the result. Signs that the text around has in
// two ways stay as written, and "* * *" is no emphasis because a blank follows its asterisk.
test.each([
  ['“Don’t,” she said.', '"It\'s *late*," he said. "Go—"', '“It’s late,” he said. “Go—”'],
  ['“Don’t,” she said.', '"One.\n("Two.")\n" he said.', '“One.\n(“Two.”)\n” he said.'],
  ['"Don\'t," she said.', '“It’s late,” he said.', '"It\'s late," he said.'],
  ['‘Don’t,’ she said.', "'It's late,' he said.", '‘It’s late,’ he said.'],
  ['她说：“走吧。”', '他说:"好吗?"她点头,走了.', '他说：“好吗？”她点头，走了。'],
  ['她說：「走吧。」', '他說："好。"她走了……3.5, 4!', '他說：「好。」她走了……3.5, 4!'],
  ['她说:"走吧."', '他说:“好吗?”', '他说:"好吗?"'],
  ['', '"辰さん,傘は!?"と言った。「今日は」', '「辰さん、傘は！？」と言った。「今日は」'],
  ['「はい!」', '"傘は?"', '「傘は?」'],
  ['“One,” and "two" * * *', '*"Three"*', '*"Three"*'],
  ['', '"One."\n* * *\n"Two," *they* said.', '"One."\n* * *\n"Two," they said.'],
])('in a text like %j, %j is set as %j', (around, written, set) => {
  expect(withMarksOf(written, around)).toBe(set)
})
