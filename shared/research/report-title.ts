/** Added when a report is published, so that its title is the only one. */
const TIME = / · \d{4}-\d{2}-\d{2}[^·]*$/

/** The title of a report as people read it. */
export const withoutTime = (title: string): string => title.replace(TIME, '').trim()
