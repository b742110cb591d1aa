import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { ContextMenu, useWindowedRows } from '../../../../kit/index.ts'
import { type Translate, useTranslation } from '../../../../shell/index.ts'
import { ChapterRow, type ChapterRowActions } from './chapter-row.tsx'
import { chapterMenu, volumeMenu } from './row-menus.ts'
import type { TreeRow } from './tree-rows.ts'
import { type TreeView, useTreeRows } from './use-tree-rows.ts'
import { VolumeRow, type VolumeRowActions } from './volume-row.tsx'

/** These must be lasting functions, or every row is drawn anew with each of them. */
export type TreeRowActions = ChapterRowActions & Pick<VolumeRowActions, 'onEditVolume'>

interface ChapterListProps extends TreeView {
  /** Its titles are set in the face of the language that the novel is written in. */
  language: string
  actions: TreeRowActions
}

const ROW_HEIGHT = 32

export function ChapterList({ language, actions, ...view }: ChapterListProps) {
  const { t } = useTranslation()
  const { selectedChapterId } = view
  const { rows, onToggleVolume } = useTreeRows(view)
  const selectedRow = rows.findIndex(({ id }) => id === selectedChapterId)
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: rows.length,
    rowHeight: ROW_HEIGHT,
    keep: [selectedRow],
  })
  const [menuRow, setMenuRow] = useState<TreeRow>()
  useSelectedInView(listRef, selectedRow < 0 ? undefined : selectedChapterId, view.query.trim() !== '')

  const renderRow = (row: TreeRow): ReactNode => {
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
          chapterCount={row.chapterCount}
          isOpen={row.isOpen}
          onToggleVolume={onToggleVolume}
          onEditVolume={actions.onEditVolume}
        />
      )
    }
    return (
      <ChapterRow
        id={row.id}
        title={row.chapter.title}
        orderIndex={row.chapter.orderIndex}
        isSelected={row.id === selectedChapterId}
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
        if (!row || row.kind === 'empty') event.preventDefault()
        else setMenuRow(row)
      }}
    >
      <ul ref={listRef} lang={language} className="pb-4">
        {parts.map(({ from, to, isDrawn }) =>
          isDrawn ? (
            rows.slice(from, to).map((row, offset) => (
              <li key={row.id} {...rowProps(from + offset)}>
                {renderRow(row)}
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

function rowIndexOf(target: EventTarget): number {
  const row = target instanceof Element ? target.closest<HTMLElement>('[data-list-row]') : null
  return Number(row?.dataset.listRow)
}

const menuOf = (row: TreeRow, actions: TreeRowActions, t: Translate) =>
  row.kind === 'volume' ? volumeMenu(row.id, actions, t) : chapterMenu(row.id, actions, t)

/** The chosen chapter can be seen, however long the list is and whoever chose it. A search has its own order. */
function useSelectedInView(
  listRef: RefObject<HTMLUListElement | null>,
  selectedChapterId: string | undefined,
  isSearching: boolean,
) {
  const isOutOfSight = useRef(true)
  useLayoutEffect(() => {
    if (isSearching) {
      isOutOfSight.current = true
      return
    }
    const row = listRef.current?.querySelector('[aria-current]')
    if (selectedChapterId === undefined || !row) return
    const block = isOutOfSight.current ? 'center' : 'nearest'
    isOutOfSight.current = false
    // A dialog around the list is shown only after it.
    queueMicrotask(() => row.scrollIntoView({ block }))
  }, [listRef, selectedChapterId, isSearching])
}
