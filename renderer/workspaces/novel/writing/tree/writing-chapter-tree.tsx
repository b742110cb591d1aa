import { FolderPlus, PanelLeftClose, Plus } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { Button, observeResize } from '../../../../kit/index.ts'
import {
  type ChapterArrangement,
  chaptersInOrder,
  filterChapters,
  SearchInput,
  useTranslation,
} from '../../../../shell/index.ts'
import { WritingResumeNote } from '../notes/writing-resume-note.tsx'
import { ChapterList, type TreeRowActions } from './chapter-list.tsx'

interface WritingChapterTreeProps {
  projectId: string
  language: string
  arrangement: ChapterArrangement
  selectedChapterId: string | undefined
  /** The novel is known to have no chapters. */
  isEmpty: boolean
  actions: TreeRowActions
  newVolumeId?: string
  onCreateChapter: () => void
  onCreateVolume: () => void
  onCollapse: () => void
}

/** The novel's chapters under their volumes: the author's way from one to another. */
export function WritingChapterTree({
  isEmpty,
  onCreateChapter,
  onCreateVolume,
  onCollapse,
  ...list
}: WritingChapterTreeProps) {
  const { t } = useTranslation()
  const [query, setQuery] = useState('')
  const rows = useRef<HTMLDivElement>(null)
  const found = query.trim() === '' ? undefined : chaptersInOrder(filterChapters(list.arrangement, query))
  useLayoutEffect(() => (rows.current ? keepChosenInSight(rows.current) : undefined), [])
  const search = (text: string) => {
    setQuery(text)
    // What was found begins at the top.
    if (rows.current) rows.current.scrollTop = 0
  }
  /** What is new was not searched for, and would be missing from the list. */
  const createWith = (create: () => void) => () => {
    search('')
    create()
  }
  return (
    <nav
      aria-label={t('editor.tree.label')}
      className="group/tree flex h-full flex-col pt-2 shadow-[inset_-1px_0_var(--color-border)]"
    >
      <div className="flex items-center gap-1 px-3">
        {/* As high as the field alone: what clears it must not move the rows below. */}
        <div className="h-7 min-w-0 grow">
          <SearchInput
            size="sm"
            label={t('editor.tree.searchPlaceholder')}
            placeholder={t('editor.tree.searchPlaceholder')}
            value={query}
            wrapClassName="w-full"
            onChange={search}
            onClear={() => search('')}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' || !found?.[0]) return
              // The chapter takes the keyboard at once, and the key would begin a paragraph there.
              event.preventDefault()
              list.actions.onSelectChapter(found[0].id)
            }}
          />
        </div>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={PanelLeftClose}
          label={t('editor.tree.collapseSidebar')}
          onClick={onCollapse}
          className="-me-1.5"
        />
      </div>
      <div className="flex flex-wrap px-2.5 py-1">
        <Button
          variant="ghost"
          size="sm"
          icon={Plus}
          label={t('editor.tree.newChapter')}
          onClick={createWith(onCreateChapter)}
        />
        <Button
          variant="ghost"
          size="sm"
          icon={FolderPlus}
          label={t('editor.tree.newVolume')}
          onClick={createWith(onCreateVolume)}
        />
      </div>
      {/* The bar of the list stands on its far side: on the near one the chosen row touches the paper. */}
      <div ref={rows} dir="rtl" className="min-h-0 grow overflow-y-scroll">
        <div dir="ltr">
          {found?.length === 0 && !isEmpty && (
            <p role="status" className="px-2 py-1 text-(--color-text-secondary)">
              {t('editor.tree.nothingFound')}
            </p>
          )}
          {found?.length !== 0 && <ChapterList {...list} query={query} />}
          {isEmpty && (
            <p className="px-2 pt-2 text-(--color-text-secondary)">{t('editor.tree.emptyDescription')}</p>
          )}
        </div>
      </div>
      <WritingResumeNote key={list.projectId} projectId={list.projectId} language={list.language} />
    </nav>
  )
}

/** The note below the list grows when it is there, and must not cover the row of the chapter that is being written. */
function keepChosenInSight(list: HTMLElement): () => void {
  let height = list.clientHeight
  return observeResize(list, () => {
    const before = height
    height = list.clientHeight
    const chosen = list.querySelector('[aria-current]')
    if (!chosen || height >= before) return
    const { top, bottom } = chosen.getBoundingClientRect()
    const start = list.getBoundingClientRect().top
    if (top >= start && bottom <= start + before) chosen.scrollIntoView({ block: 'nearest' })
  })
}
