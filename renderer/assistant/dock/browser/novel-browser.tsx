/*
 * Lists a novel's volumes and chapters in a scrolling pane, where a click folds a volume or opens
 * a chapter. `NovelBrowser` reads the contents and shows the title and totals; `ChapterRows`
 * flattens the tree into rows, leaving out what is folded, and draws only some of them at a time.
 * Keyboard handling and windowing are two separate hooks that share the same rows and list
 * element, so their row indexes have to agree.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { memo, useCallback, useMemo, useRef, useState } from 'react'
import type {
  ChapterHeading,
  NovelContents,
  ProjectLanguage,
  VolumeHeading,
} from '../../../../shared/novel/index.ts'
import { Heading, Icon, showWholeWhenCutOff, useMergedRefs, useWindowedRows } from '../../../kit/index.ts'
import {
  chapterInColumns,
  cn,
  listRows,
  type TreeRow,
  useNovelContents,
  useRowKeys,
  useTranslation,
} from '../../../shell/index.ts'
import { useChapterLength } from '../chapter-length.ts'
import { NotRead } from '../not-read.tsx'
import { ArtifactFacts } from '../viewers/artifact-page.tsx'

interface NovelBrowserProps {
  projectId: string
  /** A lasting function. */
  onOpenChapter: (chapterId: string, title: string) => void
}

/** The chapters of the novel that the conversation is about, each a click away. */
export function NovelBrowser({ projectId, onOpenChapter }: NovelBrowserProps) {
  const { t } = useTranslation()
  // Until there are contents, `NotRead` takes the whole pane and gets the error and the means to
  // read again.
  const { value: contents, error, refresh } = useNovelContents(projectId)
  const lengthOf = useChapterLength()
  const project = contents?.project
  return (
    <div className="min-h-0 grow overflow-y-auto ps-6 pe-3 pt-5 pb-8 [scrollbar-gutter:stable]">
      {project ? (
        <>
          <Heading level={2} lang={project.language} className="manuscript truncate">
            {project.title || t('ai.assistant.dock.untitledNovel')}
          </Heading>
          <ArtifactFacts
            facts={
              project.stats.chapterCount > 0
                ? [
                    t('ai.assistant.reference.chapters', { count: project.stats.chapterCount }),
                    lengthOf(project.stats.totalWordCount, project.language),
                  ]
                : [t('ai.assistant.dock.noChapters')]
            }
          />
          <ChapterRows contents={contents} onOpenChapter={onOpenChapter} />
        </>
      ) : (
        <NotRead error={error} refresh={refresh} />
      )}
    </div>
  )
}

/**
 * In pixels, and tied to the classes `h-8` and `leading-8` of the rows below, which make 32 at the
 * usual root size of 16. Change them together, or the blank room kept for undrawn rows no longer
 * fits.
 */
const ROW_HEIGHT = 32

interface ChapterRowsProps extends Pick<NovelBrowserProps, 'onOpenChapter'> {
  contents: NovelContents
}

function ChapterRows({ contents, onOpenChapter }: ChapterRowsProps) {
  const { language } = contents.project
  // Keeps the folded volumes rather than the open ones, so every volume starts open, including one
  // that is added later.
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set())
  const rows = useMemo(() => listRows(contents, (id) => !closed.has(id)), [contents, closed])
  // Builds a new set each time, as React would not notice a changed old one: with `a` folded,
  // toggling `b` gives `a` and `b`, and toggling `a` again leaves `b`. Working from `known` lets
  // the dependencies stay empty, so the function lasts and the memoized rows aren't redrawn for
  // it.
  const onToggleVolume = useCallback(
    (id: string) =>
      setClosed((known) => new Set(known.has(id) ? [...known].filter((one) => one !== id) : [...known, id])),
    [],
  )
  const list = useRef<HTMLUListElement>(null)
  // No row counts as selected here, hence -1.
  const { tabStop, listProps } = useRowKeys({ listRef: list, rows, selectedRow: -1, onToggleVolume })
  // The row that the Tab key leads to is kept drawn even when it is scrolled out of view;
  // otherwise the list would have no element for Tab to land on.
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: rows.length,
    rowHeight: ROW_HEIGHT,
    keep: [tabStop],
  })
  // Both hooks must work on the same `ul`, but an element takes only one ref.
  const mergedRef = useMergedRefs(list, listRef)
  // Each part is either a run of drawn rows or one blank item as tall as the rows it stands for.
  // Indexes within a part begin at 0, so `from` is added to get back to the whole list: offset 3
  // in a part from 40 is row 43.
  return (
    <ul ref={mergedRef} className="-mx-2 mt-4" {...listProps}>
      {parts.flatMap(({ from, to, isDrawn }) =>
        isDrawn ? (
          rows.slice(from, to).map((row, offset) => (
            <li key={row.id} {...rowProps(from + offset)}>
              <BrowserRow
                row={row}
                language={language}
                isTabStop={from + offset === tabStop}
                onToggleVolume={onToggleVolume}
                onOpenChapter={onOpenChapter}
              />
            </li>
          ))
        ) : (
          <li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />
        ),
      )}
    </ul>
  )
}

interface BrowserRowProps extends Pick<NovelBrowserProps, 'onOpenChapter'> {
  row: TreeRow<ChapterHeading, VolumeHeading>
  language: ProjectLanguage
  /** The Tab key leads here. */
  isTabStop: boolean
  onToggleVolume: (volumeId: string) => void
}

const ROW =
  'flex h-8 w-full items-center gap-2 rounded-(--radius-element) px-2 text-start -outline-offset-2 hover:bg-(--color-overlay-hover)'
const NOTE =
  'shrink-0 text-(length:--text-supporting-size) font-normal text-(--color-text-secondary) tabular-nums'

/**
 * Memoized, so that moving the tab stop redraws only the row that loses it and the one that gains
 * it. That works only while both callbacks keep their identity, which is why `onOpenChapter` has
 * to be a lasting function.
 */
const BrowserRow = memo(function BrowserRow({
  row,
  language,
  isTabStop,
  onToggleVolume,
  onOpenChapter,
}: BrowserRowProps) {
  const { t } = useTranslation()
  const lengthOf = useChapterLength()
  // With -1 a button leaves the Tab order but can still be focused by script or click, so the list
  // is a single stop for the Tab key.
  const tabIndex = isTabStop ? 0 : -1
  // Stands in for the chapters of a volume without any; as plain text it takes neither focus nor
  // clicks.
  if (row.kind === 'empty')
    return (
      <p className="ps-8 leading-8 text-(--color-text-secondary)">{t('editor.tree.noChaptersInVolume')}</p>
    )
  if (row.kind === 'volume') {
    const { id, volume, isOpen } = row
    return (
      <button
        type="button"
        aria-expanded={isOpen}
        tabIndex={tabIndex}
        className={cn(ROW, 'mt-2')}
        onClick={() => onToggleVolume(id)}
      >
        <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" color="secondary" />
        <span
          lang={language}
          onPointerEnter={showWholeWhenCutOff}
          className="manuscript grow truncate font-semibold"
        >
          {volume.title}
        </span>
        <span className={NOTE}>{volume.chapterCount}</span>
      </button>
    )
  }
  const { id, title, wordCount } = row.chapter
  // The number gets a column of its own and is left out when there is none. Opening still passes
  // on the full `title`, not the shortened `name`.
  const { number, name } = chapterInColumns(row.chapter)
  return (
    <button type="button" tabIndex={tabIndex} className={ROW} onClick={() => onOpenChapter(id, title)}>
      {number !== undefined && <span className={cn(NOTE, 'min-w-5 text-end')}>{number}</span>}
      <span lang={language} onPointerEnter={showWholeWhenCutOff} className="manuscript grow truncate">
        {name}
      </span>
      <span className={NOTE}>{lengthOf(wordCount, language)}</span>
    </button>
  )
})
