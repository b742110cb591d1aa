/** Added when a report is published, so that its title is the only one. */
const TIME = / · \d{4}-\d{2}-\d{2}[^·]*$/

/** The title as its author would say it. */
export const withoutTime = (title: string): string => title.replace(TIME, '').trim()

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
