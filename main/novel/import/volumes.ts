import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { isHeading, isVolumeHeading, type ParsedChapter } from '../manuscripts/index.ts'

export interface FoundChapter extends ParsedChapter {
  /** The title of the whole book, which stands above its first chapter. */
  book?: string
  /** The title of the volume that begins with this chapter. */
  volume?: string
}

/** A table of contents reads like a run of empty chapters, each of which comes again where it is told. */
export function withoutContents(chapters: readonly ParsedChapter[]): readonly ParsedChapter[] {
  const from = chapters.findIndex(({ body }) => body === '')
  const listed = new Set<string>()
  for (const { title, body } of chapters.slice(from)) {
    if (body !== '' || listed.has(title)) break
    listed.add(title)
  }
  const told = chapters.slice(from + listed.size)
  const isContents =
    listed.size > 1 && [...listed].every((entry) => told.some(({ title }) => title === entry))
  return isContents ? [...chapters.slice(0, from), ...told] : chapters
}

/** Headings that have nothing but chapters below them are no chapters: they name the book or a volume. */
export function gatherVolumes(chapters: readonly ParsedChapter[], language: ProjectLanguage): FoundChapter[] {
  const [first, ...others] = chapters
  const isBelow = (one: ParsedChapter, other: ParsedChapter) => (one.level ?? 0) > (other.level ?? 0)
  const isOfBook = (chapter: ParsedChapter) =>
    chapter === first &&
    chapter.level !== undefined &&
    !isHeading(chapter.title, language) &&
    others.every((other) => isBelow(other, chapter) || isHeading(other.title, language))
  const isOfVolume = (chapter: ParsedChapter, next: ParsedChapter | undefined, isNext: boolean): boolean => {
    if (!next || chapter.body !== '') return false
    if (isBelow(next, chapter)) return true
    // Another volume may stand between it and its first chapter.
    return isVolumeHeading(chapter.title, language) && (isNext || !isVolumeHeading(next.title, language))
  }
  const volumes = new Set<ParsedChapter>()
  for (const [at, chapter] of [...chapters.entries()].toReversed()) {
    const next = chapters[at + 1]
    if (isOfVolume(chapter, next, next !== undefined && volumes.has(next))) volumes.add(chapter)
  }

  const found: FoundChapter[] = []
  let above: Pick<FoundChapter, 'book' | 'volume'> = {}
  chapters.forEach((chapter, at) => {
    const { title, body } = chapter
    if (body === '' && chapters[at + 1] && isOfBook(chapter)) above = { book: title }
    else if (volumes.has(chapter))
      above = { ...above, volume: [above.volume, title].filter(Boolean).join(' · ') }
    else {
      found.push({ ...chapter, ...above })
      above = {}
    }
  })
  return found
}
