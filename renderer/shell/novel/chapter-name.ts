import { numberInTitle, splitTitle } from '../../../shared/novel/index.ts'
import type { Translate } from '../i18n/use-translation.ts'

interface NamedChapter {
  /** Among all chapters, from 1 on. */
  orderIndex: number
  title: string
}

/** Where a chapter stands, for a place that has its title already; empty where the title says it. */
export const chapterNumber = ({ orderIndex, title }: NamedChapter, t: Translate): string =>
  numberInTitle(title) === null ? t('assets.detail.chapterN', { index: orderIndex }) : ''

/** What a chapter is called wherever it is mentioned: "Chapter 12 · The Bell". */
export const chapterName = (chapter: NamedChapter, t: Translate): string =>
  [chapterNumber(chapter, t), chapter.title.trim()].filter(Boolean).join(' · ')

/** The same for a list with a column for the numbers. Said twice, one would take the room of the name. */
export const chapterInColumns = ({ orderIndex, title }: NamedChapter): { number?: number; name: string } =>
  splitTitle(title) ?? { name: title, ...(numberInTitle(title) === null && { number: orderIndex }) }
