/*
 * Shows a chapter as it is stored, with its length, the time it was last written and its outline,
 * and marks it for a moment when new text arrives. The function readChapter gathers the chapter,
 * its novel and its sync status into one value, or null when there is nothing left to read. That
 * value feeds the page's title, language and facts, while ChangeInPlace gets the plain text as its
 * fallback. The mark comes from the app store through useJustWritten, apart from that read.
 */
import { PenLine } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { ChapterDetail, ProjectRecord } from '../../../../shared/novel/index.ts'
import { Badge, Button } from '../../../kit/index.ts'
import {
  formatFriendlyDate,
  quillVane,
  useAppStore,
  useClock,
  useProjectNavigation,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import type { ArtifactTabRef, ArtifactViewerProps } from '../../artifact-kinds.ts'
import { Disclosure } from '../../transcript/disclosure.tsx'
import { useChapterLength } from '../chapter-length.ts'
import { useCurrentTitle } from '../tabs/dock-store.ts'
import { ArtifactContent, ArtifactFacts, ArtifactPage } from './artifact-page.tsx'
import { ChangeInPlace, type WrittenChange } from './change-in-place.tsx'
import { Prose } from './prose.tsx'

export interface ChapterRef extends ArtifactTabRef {
  /** What the assistant has just changed in it. */
  change?: WrittenChange
}

/** A chapter as it stands now, to be read; where the assistant has just changed it, with that change in its place. */
export function ChapterReader({ artifact, sessionId, onClose }: ArtifactViewerProps<ChapterRef>) {
  const { t } = useTranslation()
  const now = useClock()
  const lengthOf = useChapterLength()
  const { openProject } = useProjectNavigation()
  const { id: chapterId, projectId, change } = artifact
  const read = useRead(`dock-chapter:${chapterId}`, () => readChapter(chapterId), {
    shows: ['outline', 'prose', 'novels'],
    projectId,
  })
  // The store's signal only lights the badge; the text itself comes from the read above.
  const isUpdated = useJustWritten(chapterId)
  // The empty object covers both a read that isn't done and a chapter that is gone. Title and
  // language are then undefined, so the tab's own title is used and the editor button is disabled.
  const { chapter, novel } = read.value ?? {}
  const language = novel?.language
  useCurrentTitle(artifact, chapter?.title)
  return (
    <ArtifactPage
      title={chapter?.title ?? artifact.title}
      label={t('ai.assistant.artifact.chapterTitle')}
      language={language}
      onClose={onClose}
      actions={
        <>
          {isUpdated && <Badge variant="success" label={t('ai.assistant.dock.updated')} />}
          <Button
            variant="ghost"
            size="sm"
            icon={PenLine}
            label={t('ai.assistant.artifact.openInEditor')}
            isDisabled={!chapter}
            onClick={() =>
              chapter && openProject({ projectId: chapter.projectId, destination: 'writing', chapterId })
            }
          />
        </>
      }
    >
      <ArtifactContent read={read} goneKey="ai.assistant.dock.chapterDeleted">
        {({ chapter: { wordCount, outlineSummary, plainText }, writtenAt }) => (
          <>
            <ArtifactFacts facts={[lengthOf(wordCount, language), formatFriendlyDate(writtenAt, t, now)]} />
            {outlineSummary.trim() && (
              <Disclosure label={t('ai.assistant.dock.outline')} className="mt-3">
                <p lang={language} className="mt-1 ps-5 wrap-anywhere whitespace-pre-line">
                  {outlineSummary}
                </p>
              </Disclosure>
            )}
            <ChangeInPlace
              key={change?.toolInstanceId}
              sessionId={sessionId}
              change={change}
              language={language}
            >
              <Prose text={plainText} language={language} />
            </ChangeInPlace>
          </>
        )}
      </ArtifactContent>
    </ArtifactPage>
  )
}

/**
 * A novel that couldn't be read is undefined here. The text is still shown, only without a known
 * language.
 */
interface ReadChapter {
  chapter: ChapterDetail
  novel: ProjectRecord | undefined
  writtenAt: number
}

/**
 * Null means gone, and the page says so. A failure of the chapter's own call is passed on as an
 * error, while the two calls after it may fail unseen. A failed call for the novel becomes
 * undefined, not null, so that it isn't taken for a novel that is no longer there.
 */
async function readChapter(id: string): Promise<ReadChapter | null> {
  // The chapter has to come first, because its project id is needed to ask for the novel.
  const chapter = await quillVane.getChapter({ id })
  if (!chapter) return null
  // The text can be read without them.
  const [novel, status] = await Promise.all([
    quillVane.getProject({ id: chapter.projectId }).catch(() => undefined),
    quillVane.getChapterSyncStatus({ chapterId: id }).catch(() => null),
  ])
  // It lies in the trash with its novel.
  if (novel === null) return null
  // The record itself only changes with its title and its notes.
  return { chapter, novel, writtenAt: Math.max(chapter.updatedAt, status?.lastLocalSaveAt ?? 0) }
}

const FLASH_MS = 1500

/** True for a moment after the assistant has written in the chapter. */
function useJustWritten(chapterId: string): boolean {
  // A signal for another chapter counts as none, so a write elsewhere doesn't light the badge
  // here.
  const writtenAt = useAppStore(({ chapterContentWriteSignal: signal }) =>
    signal?.chapterId === chapterId ? signal.at : undefined,
  )
  // A write that was signalled before the reader opened counts as known from the start, and only
  // later ones are news.
  const [known, setKnown] = useState(writtenAt)
  const isNews = writtenAt !== undefined && writtenAt !== known
  useEffect(() => {
    if (!isNews) return undefined
    // With 100 known and a signal at 200, the badge shows for 1500 ms, and then 200 becomes the
    // known time. A further write within that span clears this timer and starts a new one, so the
    // badge stays on.
    const timer = setTimeout(() => setKnown(writtenAt), FLASH_MS)
    return () => clearTimeout(timer)
  }, [isNews, writtenAt])
  return isNews
}
