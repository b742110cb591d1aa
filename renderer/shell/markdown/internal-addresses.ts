const NOVEL = String.raw`/projects/([\w-]{1,128})/?`
const NOVEL_LINK = new RegExp(`^${NOVEL}$`)

/** The novel to which a link in an answer leads. */
export const linkedNovel = (href: string | undefined): string | undefined => NOVEL_LINK.exec(href ?? '')?.[1]

/** Addresses by which only the program finds something. The target of a link is not seen, so it may be one. */
const ADDRESS = new RegExp(
  String.raw`(?<!\]\()(?:\b(?:app|draft)://[\w%./~-]*[\w%/]|(?<![\w./:-])${NOVEL})`,
  'g',
)

/** A link to one would look like a link and lead nowhere. */
const DEAD_LINK = /\[([^[\]]+)\]\((?:app|draft):\/\/[^\s)]*\)/g

/** A text of the assistant's without such addresses: `label` stands for them, and of a link its words stay. */
export const displayAssistantText = (text: string, label: string): string =>
  text.includes('://') || text.includes('/projects/')
    ? text.replace(DEAD_LINK, '$1').replace(ADDRESS, label)
    : text
