/*
 * Draws the tree as one flat list, of which only the parts near the view and a few kept rows exist
 * as elements; blank items hold the height of the others. The chosen row, the new row, the tab
 * stop and the windowed parts are all indices into the same `rows` array, so they must come from
 * the same render. Issue counts are read separately and joined to the chapters by id. A single
 * context menu serves the whole list and learns its row from the target of the event.
 */
import { type ReactNode, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { ChapterFindingSummary } from '../../../../../shared/review/index.ts'
import { ContextMenu, useMergedRefs, useWindowedRows } from '../../../../kit/index.ts'
import {
  quillVane,
  rowIndexOf,
  type Translate,
  type TreeRow,
  useRead,
  useRowKeys,
  useTranslation,
} from '../../../../shell/index.ts'
import { ChapterRow, type ChapterRowActions } from './chapter-row.tsx'
import { chapterMenu, volumeMenu } from './row-menus.ts'
import { type TreeView, useTreeRows } from './use-tree-rows.ts'
import { VolumeRow, type VolumeRowActions } from './volume-row.tsx'

/** These must be lasting functions, or every row is drawn anew with each of them. */
export type TreeRowActions = ChapterRowActions & Pick<VolumeRowActions, 'onEditVolume'>

interface ChapterListProps extends TreeView {
  /** Its titles are set in the face of the language that the novel is written in. */
  language: string
  actions: TreeRowActions
  /** Made just now. */
  newVolumeId?: string
}

const ROW_HEIGHT = 32

export function ChapterList({ language, actions, newVolumeId, ...view }: ChapterListProps) {
  const { t } = useTranslation()
  const { selectedChapterId, projectId } = view
  const issues = useIssueSummaries(projectId)
  const { rows, onToggleVolume } = useTreeRows(view)
  // It is -1 while no row has this id, as when the chapter's volume is closed or a search leaves
  // it out.
  const selectedRow = rows.findIndex(({ id }) => id === selectedChapterId)
  const newRow = newVolumeId === undefined ? -1 : rows.findIndex(({ id }) => id === newVolumeId)
  const list = useRef<HTMLUListElement>(null)
  const { tabStop, listProps } = useRowKeys({ listRef: list, rows, selectedRow, onToggleVolume })
  // The scrolling effects look up the elements of the chosen and the new row, which exist only
  // while drawn, so both are in `keep` beside the tab stop.
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: rows.length,
    rowHeight: ROW_HEIGHT,
    keep: [selectedRow, newRow, tabStop],
  })
  // The key handling and the windowing each bring a ref for the same `ul`.
  const mergedRef = useMergedRefs(list, listRef)
  // The id may be known before its row has arrived. The effect waits for this to turn true, and an
  // index that shifts from 5 to 6 leaves it true, so nothing scrolls again.
  const isNewThere = newRow >= 0
  useLayoutEffect(() => {
    if (isNewThere)
      list.current?.querySelector(`[data-list-row="${newRow}"]`)?.scrollIntoView({ block: 'nearest' })
    // It may move later, and nobody wants to follow it.
    // oxlint-disable-next-line react-hooks/exhaustive-deps
  }, [newVolumeId, isNewThere])
  // Undefined until a menu is first asked for; afterwards it keeps the last row.
  const [menuRow, setMenuRow] = useState<TreeRow>()
  // Passing undefined for a hidden row makes the id change once its volume is opened, which runs
  // the effect again when there is an element to scroll to.
  useSelectedInView(listRef, selectedRow < 0 ? undefined : selectedChapterId, view.query.trim() !== '')

  const renderRow = (row: TreeRow, isTabStop: boolean): ReactNode => {
    if (row.kind === 'empty') {
      return (
        <p className="ps-9 leading-8 text-(--color-text-secondary)">{t('editor.tree.noChaptersInVolume')}</p>
      )
    }
    if (row.kind === 'volume') {
      return (
        <VolumeRow
          id={row.id}
          title={row.volume.title}
          language={language}
          chapterCount={row.chapterCount}
          isOpen={row.isOpen}
          isTabStop={isTabStop}
          onToggleVolume={onToggleVolume}
          onEditVolume={actions.onEditVolume}
        />
      )
    }
    // The summary is handed over as two plain numbers, because a fresh object after each read
    // would defeat the row's memo. A chapter without a summary counts as 0.
    return (
      <ChapterRow
        id={row.id}
        title={row.chapter.title}
        language={language}
        orderIndex={row.chapter.orderIndex}
        isSelected={row.id === selectedChapterId}
        isTabStop={isTabStop}
        issueCount={issues.get(row.id)?.openCount ?? 0}
        maxSeverity={issues.get(row.id)?.maxSeverity ?? 0}
        onSelectChapter={actions.onSelectChapter}
        onEditChapter={actions.onEditChapter}
        onDeleteChapter={actions.onDeleteChapter}
      />
    )
  }
  return (
    <ContextMenu
      items={menuRow ? menuOf(menuRow, actions, t) : []}
      onContextMenu={(event) => {
        const row = rows[rowIndexOf(event.target)]
        // Beside the rows and on the line of an empty volume there is nothing to offer, so the
        // event is cancelled and `menuRow` stays as it was.
        if (!row || row.kind === 'empty') event.preventDefault()
        else setMenuRow(row)
      }}
    >
      <ul ref={mergedRef} className="pb-4" {...listProps}>
        {parts.flatMap(({ from, to, isDrawn }) =>
          isDrawn ? (
            rows.slice(from, to).map((row, offset) => (
              <li key={row.id} {...rowProps(from + offset)}>
                {renderRow(row, from + offset === tabStop)}
              </li>
            ))
          ) : (
            <li key={`room ${from}`} aria-hidden="true" style={{ height: heightOf({ from, to }) }} />
          ),
        )}
      </ul>
    </ContextMenu>
  )
}

/** How many issues each chapter has that has any. */
function useIssueSummaries(projectId: string): ReadonlyMap<string, ChapterFindingSummary> {
  const { value } = useRead(
    `consistency summaries:${projectId}`,
    () => quillVane.listProjectConsistencyFindingSummaries({ projectId }),
    { shows: ['findings', 'outline'], projectId },
  )
  // Until the first answer `value` is undefined, which gives an empty map.
  return useMemo(() => new Map(value?.map((summary) => [summary.chapterId, summary])), [value])
}

/**
 * An empty row would get a chapter's menu here; the handler above keeps such rows out.
 */
const menuOf = (row: TreeRow, actions: TreeRowActions, t: Translate) =>
  row.kind === 'volume' ? volumeMenu(row.id, actions, t) : chapterMenu(row.id, actions, t)

/** The chosen chapter can be seen, however long the list is and whoever chose it. A search has its own order. */
function useSelectedInView(
  listRef: RefObject<HTMLUListElement | null>,
  selectedChapterId: string | undefined,
  isSearching: boolean,
) {
  // True before the first scroll and after a search, when the list may stand anywhere.
  const isOutOfSight = useRef(true)
  useLayoutEffect(() => {
    if (isSearching) {
      isOutOfSight.current = true
      return
    }
    const row = listRef.current?.querySelector('[aria-current]')
    if (selectedChapterId === undefined || !row) return
    // The first time the row is centred. Later 'nearest' moves the list only as far as needed, so
    // choosing a row in full view does not shift it.
    const block = isOutOfSight.current ? 'center' : 'nearest'
    isOutOfSight.current = false
    // A dialog around the list is shown only after it.
    queueMicrotask(() => row.scrollIntoView({ block }))
  }, [listRef, selectedChapterId, isSearching])
}
