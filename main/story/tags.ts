import { parsedList } from '../../shared/json.ts'

/** The tags of an asset or a plotline as they are stored; whatever is no text is no tag. */
export const parseTags = (json: string | null): string[] =>
  parsedList(json).filter((tag) => typeof tag === 'string')

export const toTagsJson = (tags: readonly string[]): string =>
  JSON.stringify(tags.map((tag) => tag.trim()).filter(Boolean))
