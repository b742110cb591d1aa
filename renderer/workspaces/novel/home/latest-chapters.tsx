/*
 * Shows up to three chapters on the home page of a novel, each with a button that opens it in the
 * writing room. One read decides between two kinds of list: chapters that have words, or, if there
 * are none, the first of the outline. The second kind carries no writing date, and heading and
 * details are chosen by that. The read is tied to outline and prose, so changes to either concern
 * this list.
 */
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Button, Heading } from '../../../kit/index.ts'
import {
  chapterNumber,
  ErrorState,
  formatFriendlyDate,
  quillVane,
  settleEditors,
  useClock,
  useLength,
  useProjectNavigation,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { useWritingCreate } from '../use-writing-create.ts'

/**
 * Chapters on show, cut from the larger number asked for below, since those without words are
 * dropped first.
 */
const SHOWN = 3
/** Among them are chapters that were only planned lately. */
const ASKED = 50

/** The chapters in which somebody has written last, and the way back to each. Of a novel that is only planned, the first ones. */
export function LatestChapters({ project: { id: projectId, language } }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const now = useClock()
  const lengthOf = useLength()
  const { selectProjectDestination } = useProjectNavigation()
  const create = useWritingCreate(projectId)
  const {
    value: chapters,
    error,
    refresh,
  } = useRead(
    `latest chapters:${projectId}`,
    async () => {
      // Text still held by an open editor is saved first; otherwise a chapter just begun could
      // count as having no words.
      await settleEditors()
      const latest = await quillVane.listLatestChapters({ projectId, limit: ASKED })
      // With word counts of 0, 1200, 300 and 0 two chapters remain, and the list is not filled up
      // with planned ones. With five written chapters the first three are kept, in the order of
      // the answer.
      const written = latest.filter(({ wordCount }) => wordCount > 0)
      if (written.length > 0) return written.slice(0, SHOWN)
      const planned = await quillVane.listChapters({ projectId })
      // The undefined date marks a chapter as planned; word count and date are then left out of
      // its line.
      return planned.slice(0, SHOWN).map((chapter) => ({ ...chapter, writtenAt: undefined }))
    },
    { shows: ['outline', 'prose'], projectId },
  )
  // The two kinds are never mixed, so the first chapter speaks for all. While loading, or with no
  // chapters, this is false and the heading is the one for recent writing.
  const isPlanned = chapters?.[0] !== undefined && chapters[0].writtenAt === undefined
  // Without an id it opens the writing room and names no chapter, as the button for viewing all
  // does.
  const write = (chapterId?: string) =>
    selectProjectDestination({ projectId, destination: 'writing', chapterId })
  return (
    <section aria-labelledby="latest-chapters">
      <div className="flex min-h-10 items-baseline justify-between gap-2 pb-2">
        <Heading level={3} accessibilityLevel={2} id="latest-chapters">
          {t(isPlanned ? 'editor.tree.label' : 'novel.recentWriting.title')}
        </Heading>
        {chapters !== undefined && chapters.length > 0 && (
          <Button
            variant="ghost"
            size="sm"
            className="-me-2"
            label={t('novel.recentWriting.viewAll')}
            onClick={() => write()}
          />
        )}
      </div>
      {error !== undefined && <ErrorState retry={refresh}>{t('editor.loadFailed')}</ErrorState>}
      {chapters?.length === 0 && (
        <div className="flex flex-col items-start gap-3">
          <p>{t('editor.empty.title')}</p>
          <Button variant="primary" label={t('editor.empty.create')} onClick={() => create('chapter')} />
        </div>
      )}
      <ul>
        {chapters?.map(({ id, title, orderIndex, wordCount, writtenAt }) => (
          <li key={id} className="border-t border-(--color-border) py-1">
            <button
              type="button"
              className="-mx-2 block w-[calc(100%+1rem)] rounded-(--radius-element) px-2 py-2 text-start hover:bg-(--color-overlay-hover)"
              onClick={() => write(id)}
            >
              <span lang={language} className="manuscript block truncate font-semibold">
                {title}
              </span>
              <span className="block text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) tabular-nums">
                {[
                  chapterNumber({ orderIndex, title }, t),
                  ...(writtenAt === undefined
                    ? []
                    : [lengthOf(wordCount, language), formatFriendlyDate(writtenAt, t, now)]),
                ]
                  .filter(Boolean)
                  .join(' · ')}
              </span>
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}
