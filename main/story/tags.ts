/** The tags of an asset or a plotline as they are stored; whatever is no list of texts reads as no tags. */
export function parseTags(json: string | null): string[] {
  try {
    const parsed: unknown = JSON.parse(json ?? '[]')
    return Array.isArray(parsed) ? parsed.filter((tag) => typeof tag === 'string') : []
  } catch {
    return []
  }
}

export const toTagsJson = (tags: readonly string[]): string =>
  JSON.stringify(tags.map((tag) => tag.trim()).filter(Boolean))
