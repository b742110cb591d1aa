/*
 * Draws the plan of a novel beside a rail for choosing a volume or a chapter. The project's
 * contents give the volumes, while the shown plan reads its own chapter outlines and merges them
 * with chapters whose words are not saved. Rows and header report upwards when writing starts and
 * ends, and the top component holds those reports, because the plan below it is mounted anew for
 * each volume. From them it rebuilds volumes and chapters that were deleted in the meantime, so
 * that an open field does not vanish under its writer.
 */
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import {
  type ChapterOutline,
  type NovelContents,
  numberInTitle,
  type OutlineNode,
  type ProjectRecord,
} from '../../../../shared/novel/index.ts'
import { Button, useWindowedRows } from '../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  GreyLines,
  quillVane,
  type Translate,
  useAppStore,
  useChapterLengths,
  useLength,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { useWritingCreate } from '../use-writing-create.ts'
import { ChapterOutlineRow } from './chapter-outline-row.tsx'
import { idsWithUnsavedText } from './text-keys.ts'
import { VolumeHeader } from './volume-header.tsx'
import { type VolumeGroup, VolumeRail } from './volume-rail.tsx'

/** Stands for the chapters that are in no volume. */
const LOOSE = 'loose'

/**
 * The choice is kept in the app store and not in component state, so it is still there when the
 * outline is mounted again.
 */
const showVolume = (outlineVolumeId: string) => useAppStore.setState({ outlineVolumeId })

/** The plan of the novel, one volume at a time: every text in it is changed where it stands. */
export function VolumeOutline({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const create = useWritingCreate(project.id)
  const { value: contents, error, refresh } = useChapterLengths(project.id)
  const chosenId = useAppStore(({ outlineVolumeId }) => outlineVolumeId)
  const openChapterId = useAppStore(({ selectedChapterId }) => selectedChapterId)
  /** Its summary is being written. Deleted elsewhere, it stays until that is decided. */
  const [written, setWritten] = useState<OutlineNode>()
  // Writing in a volume also chooses it, so the fallbacks further down cannot swap it for another.
  // An end is accepted only from the volume that is held: if A starts, then B starts, and A's end
  // comes last, B stays.
  const writeVolume = useCallback((volume: OutlineNode, isWritten: boolean) => {
    if (isWritten) showVolume(volume.id)
    setWritten((before) => (isWritten ? volume : before?.id === volume.id ? undefined : before))
  }, [])
  // Held here and not in the plan, which loses its state whenever another volume is shown.
  const chapters = useChaptersInWork()
  /** The same chapter may be gone to again. */
  const [wanted, setWanted] = useState<{ chapterId: string }>()

  // Empty until the contents have arrived. The memo keeps the identity of the list, on which the
  // map below and the memos in the plan depend.
  const known = useMemo(() => (contents ? volumesOf(contents, t) : []), [contents, t])
  // Chapters without a volume are mapped to the loose group's id, so a chapter missing from this
  // map is one the novel no longer has.
  const homes = useMemo(
    () => new Map(known.flatMap(({ id, chapters: own }) => own.map((chapter) => [chapter.id, id]))),
    [known],
  )
  // Whoever has not chosen a volume finds the words that a crash has left them.
  const [left, setLeft] = useState<{ volumeId?: string; chapterId?: string }>()
  // Runs during render, once the contents are there. Even an empty result is stored, and that ends
  // the search: later refreshes do not send the reader elsewhere. If the stored choice is still a
  // known volume, nothing is searched at all.
  if (contents && !left) {
    const found = known.some(({ id }) => id === chosenId) ? {} : findUnsaved(known)
    setLeft(found)
    if (found.chapterId) setWanted({ chapterId: found.chapterId })
  }
  // Gone volumes come after the known ones, so they are the first volume only when the novel has
  // no other left.
  const gone = goneVolumes(known, homes, written, chapters.written)
  const volumes = [...known, ...gone]
  // The order decides: the chosen volume, then the one with words left over, then the one that
  // holds the chapter open in the editor, then the first. A chosen id that matches no volume falls
  // through to the next rule.
  const shown =
    volumes.find(({ id }) => id === chosenId) ??
    volumes.find(({ id }) => id === left?.volumeId) ??
    volumes.find((volume) => volume.chapters.some(({ id }) => id === openChapterId)) ??
    volumes[0]

  // Only the first load ends here. Once contents are held, a later error does not replace the
  // plan.
  if (!contents) {
    return error === undefined ? (
      <Delayed>
        <GreyLines className="w-160 max-w-full" />
      </Delayed>
    ) : (
      <ErrorState retry={refresh}>{t('editor.loadFailed')}</ErrorState>
    )
  }
  // Reached when there is no volume, no loose chapter and no unsaved text whose volume has gone.
  if (!shown) {
    return (
      <div className="flex flex-col items-start gap-3">
        <p>{t('editor.empty.title')}</p>
        <Button variant="primary" label={t('editor.empty.create')} onClick={() => create('chapter')} />
      </div>
    )
  }
  // The key gives each volume a fresh plan, with its own scroll position and its own memory of the
  // chapter gone to. The check for a gone volume compares objects, which works because the shown
  // one is picked from the very list that the gone ones were spread into.
  return (
    <div className="flex h-full min-h-0 gap-10 @max-[760px]:flex-col @max-[760px]:gap-4">
      <VolumeRail
        language={project.language}
        volumes={volumes}
        shownId={shown.id}
        chapterId={wanted?.chapterId}
        onSelectVolume={(id) => {
          // Without this the rail would go on marking the chapter instead of the volume just
          // chosen.
          setWanted(undefined)
          showVolume(id)
        }}
        onSelectChapter={(chapterId) => setWanted({ chapterId })}
      />
      <VolumePlan
        key={shown.id}
        project={project}
        shown={shown}
        isGone={gone.includes(shown)}
        homes={homes}
        written={written}
        writtenChapters={chapters.written}
        wanted={wanted}
        onWriteVolume={writeVolume}
        onWriteChapter={chapters.onWrite}
      />
    </div>
  )
}

/**
 * The loose group comes first and exists only while it has chapters. Its id is made up here, so it
 * must be translated before a call that expects a stored volume.
 */
function volumesOf({ loose, volumes }: NovelContents, t: Translate): VolumeGroup[] {
  const groups = volumes.map(({ volume: { id, title }, chapters }) => ({ id, title, chapters }))
  return loose.length
    ? [{ id: LOOSE, title: t('editor.defaultVolumeName'), chapters: loose }, ...groups]
    : groups
}

/** The first place whose text was not saved. */
function findUnsaved(volumes: readonly VolumeGroup[]): { volumeId?: string; chapterId?: string } {
  const unsavedIds = idsWithUnsavedText()
  for (const { id: volumeId, chapters } of volumes) {
    const chapterId = chapters.find(({ id }) => unsavedIds.has(id))?.id
    // A chapter wins over the summary of its own volume. With unsaved words in the second volume's
    // summary and in its fifth chapter, the fifth chapter is returned; with the summary alone, the
    // chapter stays undefined and nothing is scrolled to.
    if (chapterId || unsavedIds.has(volumeId)) return { volumeId, chapterId }
  }
  return {}
}

/** Volumes that the novel no longer has, while words that were written in them are not saved. */
function goneVolumes(
  known: readonly VolumeGroup[],
  homes: Homes,
  written: OutlineNode | undefined,
  writtenChapters: WrittenChapters,
): VolumeGroup[] {
  // A chapter that was only moved still has a home and is left out.
  const left = [...writtenChapters.values()].filter(({ chapter }) => !homes.has(chapter.id))
  const volumes = [...(written ? [written] : []), ...left.map(({ volume }) => volume)]
  // The map makes one group of several chapters from the same volume. The groups have no headings;
  // their rows come later from the unsaved chapters themselves.
  const gone = new Map(volumes.map(({ id, title }) => [id, { id, title, chapters: [] }]))
  // What still exists is not gone, even if one of its chapters is. The loose group can be gone
  // too: when its last chapter is deleted with unsaved words, it is no longer among the known and
  // is rebuilt here.
  for (const { id } of known) gone.delete(id)
  return [...gone.values()]
}

interface VolumePlanProps {
  project: ProjectRecord
  shown: VolumeGroup
  isGone: boolean
  homes: Homes
  written: OutlineNode | undefined
  writtenChapters: WrittenChapters
  wanted: { chapterId: string } | undefined
  onWriteVolume: (volume: OutlineNode, isWritten: boolean) => void
  onWriteChapter: (unsavedKey: string, written: WrittenChapter | undefined) => void
}

/**
 * One shared object, so that the memo and the rows keep their identity while there is nothing to
 * show.
 */
const NOTHING = { rows: [] as ChapterOutline[], goneIds: new Set<string>() }

function VolumePlan({
  project,
  shown,
  isGone,
  homes,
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
  // The loose group has no stored id, so its chapters are asked for by project with a null volume.
  const {
    value: stored,
    error,
    refresh,
    patch,
  } = useRead(
    `outline:${projectId}:${volumeId}`,
    () => quillVane.listVolumeChapters(volumeId === LOOSE ? { projectId, volumeId: null } : { volumeId }),
    { shows: ['outline'], projectId },
  )
  // Changes the saved chapter in the list already held, so the row shows its new text without
  // another read. An id that is not in the list changes nothing.
  const chapterSaved = useCallback(
    (id: string, change: Partial<ChapterOutline>) =>
      patch((chapters) =>
        chapters.map((chapter) => (chapter.id === id ? { ...chapter, ...change } : chapter)),
      ),
    [patch],
  )
  const reportChapter = useCallback(
    (unsavedKey: string, chapter: ChapterOutline | undefined) => {
      // It stays in sight also when the novel loses what it was chosen by.
      if (chapter) showVolume(volumeId)
      // The volume's id and title go along because they are all that is left to rebuild the group
      // from once the volume is deleted. An undefined chapter passes through and removes the
      // entry.
      onWriteChapter(unsavedKey, chapter && { chapter, volume: { id: volumeId, title } })
    },
    [onWriteChapter, volumeId, title],
  )
  // For a gone volume an empty list stands in for the stored one. As it is not undefined, neither
  // the error nor the grey lines appear, and the unsaved chapters are still merged in.
  const read = isGone ? NOTHING.rows : stored
  const { rows, goneIds } = useMemo(
    () => (read ? withGone(read, writtenChapters, volumeId, homes) : NOTHING),
    [read, writtenChapters, volumeId, homes],
  )
  // Stays -1 until the chapter's row has been read. It is also given to the windowed list, since
  // the effect below can only find a row that is drawn.
  const wantedRow = wanted ? rows.findIndex(({ id }) => id === wanted.chapterId) : -1
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: rows.length,
    rowHeight: 80,
    keep: [wantedRow],
  })
  /** It may move later, and nobody wants to follow it. */
  const goneTo = useRef<typeof wanted>(undefined)
  // Compares the request as an object, not by chapter id. A second click on the same chapter makes
  // a new object and scrolls again, while a row that moves from 4 to 5 runs the effect but leaves
  // the scroll position alone.
  useLayoutEffect(() => {
    if (wantedRow < 0 || goneTo.current === wanted) return
    goneTo.current = wanted
    listRef.current?.querySelector(`[data-list-row="${wantedRow}"]`)?.scrollIntoView({ block: 'start' })
  }, [listRef, wanted, wantedRow])

  // The plan is not read again for each sentence that somebody writes.
  const lengths = useMemo(
    () => new Map(shown.chapters.map(({ id, wordCount }) => [id, wordCount])),
    [shown.chapters],
  )
  /** Titles of which each says its own need no column for them. */
  const hasNumbers = shown.chapters.some(({ title: name }) => numberInTitle(name) === null)
  // Counted from the headings of the contents, so chapters that are gone add nothing to the total.
  const words = shown.chapters.reduce((total, { wordCount }) => total + wordCount, 0)
  return (
    <div className="@container min-h-0 min-w-0 max-w-200 grow overflow-y-auto pe-3 pb-16 [scrollbar-gutter:stable]">
      <VolumeHeader
        title={title}
        language={project.language}
        facts={[
          t('assets.volumeOutline.chapterCount', { count: shown.chapters.length }),
          lengthOf(words, project.language),
        ].join(' · ')}
        volume={
          nodes.value?.find(({ id }) => id === volumeId) ?? (written?.id === volumeId ? written : undefined)
        }
        isGone={isGone}
        onSaved={(volume) =>
          nodes.patch((known) => known.map((node) => (node.id === volume.id ? volume : node)))
        }
        onWrite={onWriteVolume}
      />
      {!read && error !== undefined && <ErrorState retry={refresh}>{t('editor.loadFailed')}</ErrorState>}
      {!read && error === undefined && (
        <Delayed>
          <GreyLines />
        </Delayed>
      )}
      <ul ref={listRef}>
        {parts.flatMap(({ from, to, isDrawn }) =>
          isDrawn ? (
            rows.slice(from, to).map((chapter, offset) => (
              <li key={chapter.id} {...rowProps(from + offset)}>
                <ChapterOutlineRow
                  project={project}
                  chapter={chapter}
                  hasNumber={hasNumbers}
                  wordCount={lengths.get(chapter.id) ?? 0}
                  isGone={goneIds.has(chapter.id)}
                  onSaved={chapterSaved}
                  onWrite={reportChapter}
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

/** In which volume the novel has each of its chapters. */
type Homes = ReadonlyMap<string, string>

/**
 * Holds the whole chapter, as its row must still be drawn when the stored list no longer has it.
 */
interface WrittenChapter {
  chapter: ChapterOutline
  /** Where its author wrote. */
  volume: Pick<VolumeGroup, 'id' | 'title'>
}
/**
 * One chapter can stand here under several keys, one for each unsaved text. Saving one of them
 * leaves the others, and whoever reads the map has to join them by chapter id.
 */
type WrittenChapters = ReadonlyMap<string, WrittenChapter>

/** The chapters in which something is not saved, by the keys of their texts. */
function useChaptersInWork() {
  const [written, setWritten] = useState<WrittenChapters>(new Map())
  const onWrite = useCallback((unsavedKey: string, chapter: WrittenChapter | undefined) => {
    setWritten((before) => {
      // Mostly meets the removal of a key that is not there: undefined equals undefined, and the
      // same map avoids another render.
      if (before.get(unsavedKey) === chapter) return before
      // Copied and not changed in place, because the plan's memo notices a change only by a new
      // map.
      const after = new Map(before)
      if (chapter) after.set(unsavedKey, chapter)
      else after.delete(unsavedKey)
      return after
    })
  }, [])
  return { written, onWrite }
}

/** The chapters as they are stored, and among them those that were deleted while words of theirs are not saved. */
function withGone(read: readonly ChapterOutline[], written: WrittenChapters, volumeId: string, homes: Homes) {
  const there = new Set(read.map(({ id }) => id))
  const left = new Map<string, ChapterOutline>()
  for (const { chapter, volume } of written.values()) {
    // Where the novel has the chapter now, or, if it was deleted, where it was written.
    const home = homes.get(chapter.id) ?? volume.id
    // A chapter moved from A to B is added to neither list by this: in A its home is B, and in B
    // it was written in A. A deleted chapter is added only to the volume it was written in.
    if (volume.id === volumeId && home === volumeId && !there.has(chapter.id)) left.set(chapter.id, chapter)
  }
  // Before the one that has taken its number, so that an open field stays where it is.
  const rows = [...left.values(), ...read]
  // The sort is stable, so at equal numbers the deleted chapter, put first above, stays first: a
  // deleted 3 stands before the stored chapter that is now 3. The array is a new one, and the
  // stored list is not reordered.
  if (left.size > 0) rows.sort((one, other) => one.orderIndex - other.orderIndex)
  // A chapter can be missing from the stored list while the contents still have it, as the two are
  // read separately. It is kept in the rows but not marked as gone.
  return { rows, goneIds: new Set([...left.keys()].filter((id) => !homes.has(id))) }
}
