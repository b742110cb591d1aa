import { useCallback, useLayoutEffect, useMemo, useState } from 'react'
import type {
  ChapterOutline,
  NovelContents,
  OutlineNode,
  ProjectRecord,
} from '../../../../shared/novel/index.ts'
import { Button, useWindowedRows } from '../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  GreyLines,
  quillVane,
  type Translate,
  useAppStore,
  useChapterTitles,
  useLength,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { useWritingCreate } from '../use-writing-create.ts'
import { ChapterOutlineRow } from './chapter-outline-row.tsx'
import { VolumeHeader } from './volume-header.tsx'
import { type VolumeGroup, VolumeRail } from './volume-rail.tsx'

/** Stands for the chapters that are in no volume. */
const LOOSE = 'loose'

const showVolume = (outlineVolumeId: string) => useAppStore.setState({ outlineVolumeId })

/** The plan of the novel, one volume at a time: every text in it is changed where it stands. */
export function VolumeOutline({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const create = useWritingCreate(project.id)
  const { value: contents, error, refresh } = useChapterTitles(project.id)
  const chosenId = useAppStore(({ outlineVolumeId }) => outlineVolumeId)
  const openChapterId = useAppStore(({ selectedChapterId }) => selectedChapterId)
  /** Its summary is being written. Deleted elsewhere, it stays until that is decided. */
  const [written, setWritten] = useState<OutlineNode>()
  const writeVolume = useCallback((volume: OutlineNode | undefined) => {
    if (volume) showVolume(volume.id)
    setWritten(volume)
  }, [])
  const chapters = useChaptersInWork()
  /** The same chapter may be gone to again. */
  const [wanted, setWanted] = useState<{ chapterId: string }>()

  const known = useMemo(() => (contents ? volumesOf(contents, t) : []), [contents, t])
  const isGone = written !== undefined && known.every(({ id }) => id !== written.id)
  const volumes = isGone ? [...known, { id: written.id, title: written.title, chapters: [] }] : known
  const shown =
    volumes.find(({ id }) => id === chosenId) ??
    volumes.find((volume) => volume.chapters.some(({ id }) => id === openChapterId)) ??
    volumes[0]

  if (!contents) {
    return error === undefined ? (
      <Delayed>
        <GreyLines className="w-160 max-w-full" />
      </Delayed>
    ) : (
      <ErrorState action={<Button size="sm" label={t('common.retry')} onClick={() => void refresh()} />}>
        {t('editor.loadFailed')}
      </ErrorState>
    )
  }
  if (!shown) {
    return (
      <div className="flex flex-col items-start gap-3">
        <p>{t('editor.empty.title')}</p>
        <Button variant="primary" label={t('editor.empty.create')} onClick={() => create('chapter')} />
      </div>
    )
  }
  return (
    <div className="flex h-full min-h-0 gap-10">
      <VolumeRail
        language={project.language}
        volumes={volumes}
        shownId={shown.id}
        chapterId={wanted?.chapterId}
        onSelectVolume={(id) => {
          setWanted(undefined)
          showVolume(id)
        }}
        onSelectChapter={(chapterId) => setWanted({ chapterId })}
      />
      <VolumePlan
        key={shown.id}
        project={project}
        shown={shown}
        isGone={isGone && shown.id === written.id}
        written={written}
        writtenChapters={chapters.written}
        wanted={wanted}
        onWriteVolume={writeVolume}
        onWriteChapter={chapters.onWrite}
      />
    </div>
  )
}

function volumesOf({ loose, volumes }: NovelContents, t: Translate): VolumeGroup[] {
  const groups = volumes.map(({ volume: { id, title }, chapters }) => ({ id, title, chapters }))
  return loose.length
    ? [{ id: LOOSE, title: t('editor.defaultVolumeName'), chapters: loose }, ...groups]
    : groups
}

interface VolumePlanProps {
  project: ProjectRecord
  shown: VolumeGroup
  isGone: boolean
  written: OutlineNode | undefined
  writtenChapters: WrittenChapters
  wanted: { chapterId: string } | undefined
  onWriteVolume: (volume: OutlineNode | undefined) => void
  onWriteChapter: (unsavedKey: string, chapter: ChapterOutline | undefined) => void
}

const NOTHING = { rows: [] as ChapterOutline[], goneIds: new Set<string>() }

function VolumePlan({
  project,
  shown,
  isGone,
  written,
  writtenChapters,
  wanted,
  onWriteVolume,
  onWriteChapter,
}: VolumePlanProps) {
  const { t } = useTranslation()
  const lengthOf = useLength()
  const { id: projectId } = project
  const { id: volumeId, title } = shown
  const nodes = useRead(`outline nodes:${projectId}`, () => quillVane.listOutlineNodes(projectId), {
    shows: ['outline'],
    projectId,
  })
  const {
    value: read,
    error,
    refresh,
    patch,
  } = useRead(
    `outline:${projectId}:${volumeId}`,
    () => quillVane.listVolumeChapters(volumeId === LOOSE ? { projectId, volumeId: null } : { volumeId }),
    { shows: ['outline'], projectId },
  )
  const chapterSaved = useCallback(
    (id: string, change: Partial<ChapterOutline>) =>
      patch((chapters) =>
        chapters.map((chapter) => (chapter.id === id ? { ...chapter, ...change } : chapter)),
      ),
    [patch],
  )
  const { rows, goneIds } = useMemo(
    () => (read ? withGone(read, writtenChapters) : NOTHING),
    [read, writtenChapters],
  )
  const wantedRow = wanted ? rows.findIndex(({ id }) => id === wanted.chapterId) : -1
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: rows.length,
    rowHeight: 80,
    keep: [wantedRow],
  })
  useLayoutEffect(() => {
    if (wantedRow >= 0)
      listRef.current?.querySelector(`[data-list-row="${wantedRow}"]`)?.scrollIntoView({ block: 'start' })
    // It may move later, and nobody wants to follow it.
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [listRef, wanted])

  const words = rows.reduce((total, { wordCount }) => total + wordCount, 0)
  return (
    <div className="@container min-h-0 min-w-0 max-w-200 grow overflow-y-auto pe-3 pb-16 [scrollbar-gutter:stable]">
      <VolumeHeader
        title={title}
        facts={[
          t('assets.volumeOutline.chapterCount', { count: shown.chapters.length }),
          read && lengthOf(words, project.language),
        ]
          .filter(Boolean)
          .join(' · ')}
        volume={nodes.value?.find(({ id }) => id === volumeId) ?? (isGone ? written : undefined)}
        isGone={isGone}
        onSaved={(volume) =>
          nodes.patch((known) => known.map((node) => (node.id === volume.id ? volume : node)))
        }
        onWrite={onWriteVolume}
      />
      {!read && error !== undefined && (
        <ErrorState action={<Button size="sm" label={t('common.retry')} onClick={() => void refresh()} />}>
          {t('editor.loadFailed')}
        </ErrorState>
      )}
      {!read && error === undefined && (
        <Delayed>
          <GreyLines />
        </Delayed>
      )}
      <ul ref={listRef} lang={project.language}>
        {parts.flatMap(({ from, to, isDrawn }) =>
          isDrawn ? (
            rows.slice(from, to).map((chapter, offset) => (
              <li key={chapter.id} {...rowProps(from + offset)}>
                <ChapterOutlineRow
                  project={project}
                  chapter={chapter}
                  isGone={goneIds.has(chapter.id)}
                  onSaved={chapterSaved}
                  onWrite={onWriteChapter}
                />
              </li>
            ))
          ) : (
            <li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />
          ),
        )}
      </ul>
    </div>
  )
}

type WrittenChapters = ReadonlyMap<string, ChapterOutline>

/** The chapters in which something is not saved, by the keys of their texts. */
function useChaptersInWork() {
  const [written, setWritten] = useState<WrittenChapters>(new Map())
  const onWrite = useCallback((unsavedKey: string, chapter: ChapterOutline | undefined) => {
    setWritten((before) => {
      if (before.get(unsavedKey) === chapter) return before
      const after = new Map(before)
      if (chapter) after.set(unsavedKey, chapter)
      else after.delete(unsavedKey)
      return after
    })
  }, [])
  return { written, onWrite }
}

/** The chapters as they are stored, and among them those that were deleted while words of theirs are not saved. */
function withGone(read: readonly ChapterOutline[], written: WrittenChapters) {
  const there = new Set(read.map(({ id }) => id))
  const gone = new Map(
    [...written.values()].filter(({ id }) => !there.has(id)).map((chapter) => [chapter.id, chapter]),
  )
  const rows = [...read, ...gone.values()]
  if (gone.size > 0) rows.sort((one, other) => one.orderIndex - other.orderIndex)
  return { rows, goneIds: new Set(gone.keys()) }
}
