/*
 * Presents a novel at the head of its home page: cover, title, status, description and a line of
 * figures. It draws at once from the project it was given and changes to the freshly read record
 * when that arrives. The description is cut to a few lines and can be unfolded, with a measurement
 * deciding whether a button is needed.
 */
import { useState } from 'react'
import { type ProjectRecord, usualNovelLength } from '../../../../shared/novel/index.ts'
import { Badge, Button, Heading, useTruncation } from '../../../kit/index.ts'
import {
  BookCover,
  cn,
  formatFriendlyDate,
  lengthKey,
  quillVane,
  settleEditors,
  useClock,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { formatStatusText } from '../../home/shelf/status.ts'

/**
 * The class line-clamp-5 below says the same number in CSS. Change both together, or the
 * measurement will not fit what is cut off.
 */
const SHOWN_LINES = 5

/** The book, what it tells, and how far it has come. */
export function NovelHero({ project }: { project: ProjectRecord }) {
  const { t, lang } = useTranslation()
  const now = useClock()
  const { value } = useRead(
    `novel hero:${project.id}`,
    async () => {
      // The last sentence may still be on its way from the writing room.
      await settleEditors()
      // Runs after the editors have settled, so the word count and the time of the last change
      // include that sentence.
      return quillVane.getProject({ id: project.id })
    },
    { shows: ['novels', 'outline', 'prose'], projectId: project.id },
  )
  // All fields come from one record, either the read one or the given one, so old and new figures
  // are never mixed.
  const { title, genre, language, coverUrl, description, status, stats, estimatedWordCount } =
    value ?? project
  // Every novel begins with the usual length, and nobody may ever have thought of that.
  const isPlanned = estimatedWordCount > 0 && estimatedWordCount !== usualNovelLength(language)
  // The button stays while this is true, whatever the measurement says; otherwise an unfolded
  // description could not be folded again.
  const [isWhole, setWhole] = useState(false)
  const { ref, isTruncated } = useTruncation({ maxLines: isWhole ? 0 : SHOWN_LINES })
  // The unit follows the language of the novel, the digits that of the interface. In English 12345
  // becomes 12.3K, with one decimal at most.
  const lengthOf = (count: number) =>
    t(lengthKey(language), {
      count: count.toLocaleString(lang, {
        notation: 'compact',
        maximumFractionDigits: 1,
        useGrouping: 'always',
      }),
    })
  // The section is isolated so that the blurred cover, on a negative layer, stays behind the text
  // but within the section, and does not slip beneath the background of the page.
  return (
    <section aria-labelledby="novel-title" className="relative isolate flex gap-8 @max-[560px]:flex-col">
      {coverUrl && (
        <img
          src={coverUrl}
          alt=""
          className="absolute inset-0 -z-1 size-full scale-110 object-cover opacity-10 blur-2xl"
        />
      )}
      <span aria-hidden="true" className="w-46 shrink-0">
        <BookCover title={title} genre={genre} coverUrl={coverUrl} lang={language} />
      </span>
      <div className="flex min-w-0 grow flex-col items-start">
        <div className="flex max-w-full flex-wrap items-center gap-3">
          <Heading level={1} id="novel-title" lang={language} className="manuscript wrap-anywhere">
            {title}
          </Heading>
          <Badge label={formatStatusText(status, t)} />
        </div>
        <p
          ref={ref}
          lang={language}
          className={cn(
            'mt-3 text-[15px] leading-7 wrap-anywhere whitespace-pre-line',
            description ? 'manuscript select-text' : 'text-(--color-text-secondary)',
            !isWhole && 'line-clamp-5',
          )}
        >
          {description || t('novel.hero.noDescription')}
        </p>
        {(isTruncated || isWhole) && (
          <Button
            variant="ghost"
            size="sm"
            className="-ms-2"
            aria-expanded={isWhole}
            label={t(isWhole ? 'novel.hero.showLess' : 'novel.hero.showAll')}
            onClick={() => setWhole(!isWhole)}
          />
        )}
        <p className="mt-auto pt-4 text-(length:--text-supporting-size) text-(--color-text-secondary) tabular-nums">
          {[
            t('novel.hero.lastUpdated', { value: formatFriendlyDate(stats.lastUpdatedAt, t, now) }),
            t('assets.volumeOutline.chapterCount', { count: stats.chapterCount }),
            lengthOf(stats.totalWordCount),
            isPlanned && t('novel.hero.target', { length: lengthOf(estimatedWordCount) }),
          ]
            .filter(Boolean)
            .join(' · ')}
        </p>
      </div>
    </section>
  )
}
