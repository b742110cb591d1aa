import {
  type ReactNode,
  type RefObject,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { ContextMenu, useWindowedRows } from '../../../../kit/index.ts'
import { type Translate, useTranslation } from '../../../../shell/index.ts'
import { type ChapterArrangement, filterChapters } from './arrange-chapters.ts'
import { ChapterRow, type ChapterRowActions } from './chapter-row.tsx'
import { type Expansion, isVolumeOpen, toggleVolume, useVolumeExpansion } from './expansion.ts'
import { chapterMenu, volumeMenu } from './row-menus.ts'
import { listRows, type TreeRow } from './tree-rows.ts'
import { VolumeRow, type VolumeRowActions } from './volume-row.tsx'

/** These must be lasting functions, or every row is drawn anew with each of them. */
export type TreeRowActions = ChapterRowActions & Pick<VolumeRowActions, 'onEditVolume'>

interface ChapterListProps {
  projectId: string
  /** Its titles are set in the face of the language that the novel is written in. */
  language: string
  arrangement: ChapterArrangement
  selectedChapterId: string | undefined
  query: string
  actions: TreeRowActions
}

const ROW_HEIGHT = 32

export function ChapterList({
  projectId,
  language,
  arrangement,
  selectedChapterId,
  query,
  actions,
}: ChapterListProps) {
  const { t } = useTranslation()
  const { rows, onToggleVolume } = useTreeRows({ projectId, arrangement, selectedChapterId, query })
  const selectedRow = rows.findIndex(({ id }) => id === selectedChapterId)
  const { listRef, parts, heightOf, rowProps } = useWindowedRows<HTMLUListElement>({
    count: rows.length,
    rowHeight: ROW_HEIGHT,
    keep: [selectedRow],
  })
  const [menuRow, setMenuRow] = useState<TreeRow>()
  useSelectedInView(listRef, selectedRow < 0 ? undefined : selectedChapterId)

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

function useTreeRows({
  projectId,
  arrangement,
  selectedChapterId,
  query,
}: Pick<ChapterListProps, 'projectId' | 'arrangement' | 'selectedChapterId' | 'query'>) {
  const { volumes } = arrangement
  const currentVolumeId = useMemo(
    () => volumes.find(({ chapters }) => chapters.some(({ id }) => id === selectedChapterId))?.volume.id,
    [volumes, selectedChapterId],
  )
  const [expansion, setExpansion] = useExpansion(projectId, query)
  const rows = useMemo(
    () =>
      listRows(filterChapters(arrangement, query), (volumeId) =>
        isVolumeOpen(expansion, volumeId, currentVolumeId),
      ),
    [arrangement, query, expansion, currentVolumeId],
  )
  const toggle = (volumeId: string) => {
    const volumeIds = volumes.map(({ volume }) => volume.id)
    setExpansion(toggleVolume(expansion, volumeId, volumeIds, currentVolumeId))
  }
  const latest = useRef(toggle)
  useLayoutEffect(() => {
    latest.current = toggle
  })
  return { rows, onToggleVolume: useCallback((volumeId: string) => latest.current(volumeId), []) }
}

const ALL_OPEN: Expansion = {}

/** What was found is shown, whatever the author had closed; what they close then stays so for that search. */
function useExpansion(projectId: string, query: string) {
  const stored = useVolumeExpansion(projectId)
  const [search, setSearch] = useState({ query, expansion: ALL_OPEN })
  if (!query.trim()) return stored
  const setExpansion = (expansion: Expansion) => setSearch({ query, expansion })
  return [search.query === query ? search.expansion : ALL_OPEN, setExpansion] as const
}

/** The chosen chapter can be seen, however long the list is and whoever chose it. */
function useSelectedInView(
  listRef: RefObject<HTMLUListElement | null>,
  selectedChapterId: string | undefined,
) {
  const isFirst = useRef(true)
  useLayoutEffect(() => {
    const row = listRef.current?.querySelector('[aria-current]')
    if (selectedChapterId === undefined || !row) return
    row.scrollIntoView({ block: isFirst.current ? 'center' : 'nearest' })
    isFirst.current = false
  }, [listRef, selectedChapterId])
}
