import { withoutTime } from '../../../../shared/research/index.ts'

const NO_ANGLES = ['拆书报告', 'deconstruction report']

/** What a report says of its book, from a title such as "Emma: why she is always wrong". */
export function reportAngle(title: string, bookTitle: string): string | undefined {
  let angle = withoutTime(title)
  const behindBook = angle.replace(/^《/, '').startsWith(bookTitle)
    ? angle.replace(/^《/, '').slice(bookTitle.length)
    : ''
  // Of "Emma’s errors" nothing may go.
  const separator = bookTitle && /^\s*[:：·《》—–-][\s:：·《》—–-]*/.exec(behindBook)
  if (separator) angle = behindBook.slice(separator[0].length).trim()
  return angle === '' || angle === bookTitle || NO_ANGLES.includes(angle.toLowerCase()) ? undefined : angle
}
