import type { ProjectLanguage } from '../../../shared/novel/index.ts'
import { TEXTS } from '../../texts/index.ts'
import { isChapterNumber, isHeading, isVolumeHeading, type ParsedChapter } from '../manuscripts/index.ts'

export interface FoundChapter extends ParsedChapter {
  /** The title of the volume that begins with this chapter. */
  volume?: string
  /** Names the book and is no chapter. */
  isTitlePage?: true
}

/** Behind a title in a table of contents: its page. */
const PAGE = /(?:\s*[.…·]{2,}\s*|\t\s*)\d+$/

/** A table of contents reads like a run of empty chapters, which come again in the same order where they are told. */
export function withoutContents(chapters: readonly ParsedChapter[]): readonly ParsedChapter[] {
  const titles = chapters.map(({ title }) => title)
  const from = chapters.findIndex(({ body }) => body === '')
  const comeAgain = (end: number) => {
    let at = end - 1
    for (let entry = from; entry < end; entry++)
      if ((at = titles.indexOf(titles[entry]!.replace(PAGE, ''), at + 1)) < 0) return false
    return true
  }
  // The volume with which the text itself begins is empty, too.
  let end = chapters.findIndex(({ body }, at) => at > from && body !== '')
  while (end > from + 1 && !comeAgain(end)) end--
  return end > from + 1 ? chapters.toSpliced(from, end - from) : chapters
}

/** In many files the title of a chapter stands above it and is its first line as well. */
export const withoutRepeatedTitles = (chapters: readonly ParsedChapter[]): readonly ParsedChapter[] =>
  chapters.filter(({ title, body, level }, at) => {
    const next = chapters[at + 1]
    return body !== '' || title !== next?.title || level !== next.level
  })

/** What may stand below the name of a volume before its first chapter: a title, a motto. */
const LONGEST_MOTTO = 400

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

  /** What it says stays, as the first chapter of the volume. */
  const hasMotto = (chapter: ParsedChapter, next: ParsedChapter | undefined) =>
    next !== undefined &&
    chapter.body.length <= LONGEST_MOTTO &&
    isVolumeHeading(chapter.title, language) &&
    !isVolumeHeading(next.title, language) &&
    (isBelow(next, chapter) || isHeading(next.title, language))

  const found: FoundChapter[] = []
  let above: Pick<FoundChapter, 'book' | 'volume'> = {}
  chapters.forEach((chapter, at) => {
    const { title, body } = chapter
    const next = chapters[at + 1]
    const withVolume = () => ({ ...above, volume: [above.volume, title].filter(Boolean).join(' · ') })
    if (body === '' && next && isOfBook(chapter)) above = { book: title }
    else if (volumes.has(chapter)) above = withVolume()
    else {
      found.push({ ...chapter, ...(hasMotto(chapter, next) ? withVolume() : above) })
      above = {}
    }
  })
  // A title page or a prologue belongs to the first volume that is named, but not chapters of the story.
  const named = found.findIndex(({ volume }) => volume)
  const told = found.slice(0, Math.max(named, 0)).find(({ title }) => isChapterNumber(title, language))
  if (told) told.volume = TEXTS[language].novel.firstVolume
  return found
}
