/*
 * Shows a novel's cover beside the place where writing stopped, with a button that goes back
 * there. ContinueCard reads the resume and holds back the text beside the cover until the first
 * read has ended. StoppedHere then tells three cases apart: a resume, null for a novel without
 * chapters, and undefined after a failed read. LastLines draws the quoted lines, or the novel's
 * description where there is no resume to quote.
 */
import { PenLine } from 'lucide-react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Button, Heading, Text } from '../../../kit/index.ts'
import {
  BookCover,
  chapterNumber,
  cn,
  formatFriendlyDate,
  useProjectNavigation,
  useTranslation,
} from '../../../shell/index.ts'
import { rememberParagraph } from './resume.ts'
import { type Resume, useResume } from './use-resume.ts'

interface ContinueCardProps {
  project: ProjectRecord
  now: number
}

/** The novel on the desk, open at the lines where its author stopped. */
export function ContinueCard({ project, now }: ContinueCardProps) {
  const { t } = useTranslation()
  // An undefined value means either that the read is still under way or that it failed, and
  // isLoading tells which. A value that is already there stays on the card while it is loading
  // again.
  const { value: resume, isLoading } = useResume(project.id)
  return (
    <section
      aria-label={t('dashboard.continue.label')}
      className="grid grid-cols-[184px_minmax(0,1fr)] gap-8 self-start @max-[480px]:grid-cols-1"
    >
      <span aria-hidden="true">
        <BookCover
          title={project.title}
          genre={project.genre}
          coverUrl={project.coverUrl}
          lang={project.language}
        />
      </span>
      {(resume !== undefined || !isLoading) && <StoppedHere project={project} resume={resume} now={now} />}
    </section>
  )
}

interface StoppedHereProps {
  project: ProjectRecord
  /** Undefined when it could not be read; the novel still opens. */
  resume: Resume | null | undefined
  now: number
}

function StoppedHere({ project, resume, now }: StoppedHereProps) {
  const { t } = useTranslation()
  const { openProject } = useProjectNavigation()
  // After a failed read the project is opened by its id alone, because spreading false adds
  // nothing. Null sends the author to the novel's own home with no chapter.
  const handleHeroContinue = () => {
    const projectId = project.id
    if (!resume) {
      openProject({ projectId, ...(resume === null && { destination: 'work_home', chapterId: null }) })
      return
    }
    // The paragraph is noted before the chapter opens, so that the editor finds the note when it
    // looks for it.
    rememberParagraph(projectId, resume.target)
    openProject({ projectId, destination: 'writing', chapterId: resume.target.chapterId })
  }
  // Stays null or undefined when resume is, and the heading then falls back to the project's
  // title.
  const chapter = resume && { orderIndex: resume.chapterOrder, title: resume.target.title }
  // Without a title it stands in its place.
  const number = chapter?.title && chapterNumber(chapter, t)
  return (
    <div className="flex min-w-0 flex-col items-start">
      <Text type="supporting" className="max-w-full truncate">
        {resume?.volumeTitle && <span lang={project.language}>{resume.volumeTitle}</span>}
        {resume?.volumeTitle && number && ' · '}
        {number}
        {resume === null && t('dashboard.continue.noChapter')}
      </Text>
      <Heading level={1} lang={project.language} className="manuscript mt-1 line-clamp-2 wrap-anywhere">
        {chapter ? chapter.title || chapterNumber(chapter, t) : project.title}
      </Heading>
      <LastLines
        lines={resume ? resume.lastLines : [project.description].filter(Boolean)}
        lang={project.language}
        isIdea={!resume}
      />
      <div className="mt-4.5 flex items-center gap-4">
        <Button
          variant="primary"
          size="lg"
          icon={PenLine}
          label={t(resume ? 'dashboard.continue.label' : 'dashboard.continue.open')}
          onClick={handleHeroContinue}
        />
        {resume && project.stats.totalWordCount > 0 && (
          <Text type="supporting">
            {t('dashboard.continue.stoppedAt', {
              time: formatFriendlyDate(project.stats.lastUpdatedAt, t, now),
            })}
          </Text>
        )}
      </div>
    </div>
  )
}

interface LastLinesProps {
  lines: readonly string[]
  lang: string
  isIdea: boolean
}

/**
 * Four whole lines at most. Longer texts lose their beginning, so that the caret always shows; an idea, where
 * nobody stopped writing, loses its end.
 */
function LastLines({ lines, lang, isIdea }: LastLinesProps) {
  // The height of 30 units is four lines of 7.5. Content is pushed to the bottom and the overflow
  // hidden, so a long quotation is cut at the top; the clamp on an idea cuts its end before that
  // can happen. An empty list draws neither text nor caret.
  return (
    <div lang={lang} className="mt-4.5 mb-auto flex max-h-30 w-full flex-col justify-end overflow-hidden">
      {lines.map((line, index) => {
        // The caret follows the last line, which keeps the main colour while the one before it is
        // dimmed.
        const isLast = index === lines.length - 1
        return (
          <p
            key={index}
            className={cn(
              'manuscript shrink-0 text-[17px] leading-7.5 wrap-anywhere [&:lang(zh)]:tracking-[0.05em]',
              isIdea && 'line-clamp-4',
              !isLast && 'text-(--color-text-secondary)',
            )}
          >
            {line}
            {isLast && (
              <span
                aria-hidden="true"
                className="mx-px inline-block h-[1.2em] w-0.5 rounded-px bg-(--color-accent) align-[-0.22em]"
              />
            )}
          </p>
        )
      })}
    </div>
  )
}
