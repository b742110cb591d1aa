/*
 * Lays out all novels as a grid of covers, with buttons for a new and an imported one. A click on
 * a book opens it, and its actions can ask for its deletion. That request comes up to the shelf,
 * which holds the one delete dialog for all books and runs the deletion. The books are memoized,
 * so what the shelf hands them has to stay the same between renders wherever it can.
 */
import { FileInput, Plus } from 'lucide-react'
import { memo, useCallback, useState } from 'react'
import type { ProjectRecord } from '../../../../shared/novel/index.ts'
import { Button, Heading, Text } from '../../../kit/index.ts'
import {
  BookCover,
  formatFriendlyDate,
  quillVane,
  TOUR_TARGETS,
  useAction,
  useIsPainted,
  useProjectNavigation,
  useTranslation,
} from '../../../shell/index.ts'
import { ProjectActions } from './project-actions.tsx'
import { ProjectDeleteDialog } from './project-delete-dialog.tsx'
import { formatStatusText } from './status.ts'

interface BookshelfProps {
  projects: readonly ProjectRecord[]
  now: number
  onCreateProjectClick: () => void
  onImportProjectClick: () => void
}

export function Bookshelf({ projects, now, onCreateProjectClick, onImportProjectClick }: BookshelfProps) {
  const { t } = useTranslation()
  // Holds the whole record, since the dialog needs the title and the deletion the id. Undefined
  // means that no dialog is open.
  const [deleteTarget, setDeleteTarget] = useState<ProjectRecord>()
  // Asked once for the shelf and handed down, so the books don't each have to ask for themselves.
  const isPainted = useIsPainted()
  const deletion = useAction(quillVane.deleteProject, 'common.actionFailed')

  const confirmDeleteProject = async (id: string, deleteAssociatedAssets: boolean) => {
    // The dialog closes only after a deletion that succeeded. After a failure the target stays, so
    // the error can be read and the deletion tried again.
    if (await deletion.run({ id, deleteAssociatedAssets })) setDeleteTarget(undefined)
  }
  // Taken out by itself so that the callback below depends on this function alone, and not on the
  // pending and error states that change while a deletion runs.
  const { clearError } = deletion
  const openDeleteDialog = useCallback(
    (project: ProjectRecord) => {
      // All books share one deletion, so the error of an earlier try would otherwise greet the
      // author in the dialog of another book.
      clearError()
      setDeleteTarget(project)
    },
    [clearError],
  )
  return (
    <section data-tour={TOUR_TARGETS.shelf} className="mt-9.25">
      <header className="mb-4 flex items-center justify-between gap-4">
        <Heading level={3} accessibilityLevel={2}>
          {t('dashboard.projectShelf.title')}
        </Heading>
        <div className="flex gap-2">
          <Button
            variant="ghost"
            icon={FileInput}
            label={t('import.dialog.title')}
            onClick={onImportProjectClick}
          />
          <Button icon={Plus} label={t('dashboard.createNovel.title')} onClick={onCreateProjectClick} />
        </div>
      </header>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(128px,1fr))] gap-6">
        {projects.map((project) => (
          <ShelfBook
            key={project.id}
            project={project}
            now={now}
            isPainted={isPainted}
            onDelete={openDeleteDialog}
          />
        ))}
      </ul>
      {deleteTarget && (
        <ProjectDeleteDialog
          projectTitle={deleteTarget.title}
          isDeleting={deletion.isPending}
          error={deletion.error}
          onCancel={() => setDeleteTarget(undefined)}
          onConfirm={(withAssets) => void confirmDeleteProject(deleteTarget.id, withAssets)}
        />
      )}
    </section>
  )
}

interface ShelfBookProps {
  project: ProjectRecord
  now: number
  isPainted: boolean
  /**
   * Takes the project as an argument so that one function can serve every book. A new arrow
   * function for each book in the list would undo the memo.
   */
  onDelete: (project: ProjectRecord) => void
}

/**
 * Opening or closing the delete dialog renders the shelf again but leaves the books alone, as long
 * as their props are the same. A new clock value does render them all, because their dates are
 * told from it.
 */
const ShelfBook = memo(function ShelfBook({ project, now, isPainted, onDelete }: ShelfBookProps) {
  const { t } = useTranslation()
  const { openProject } = useProjectNavigation()
  const { id, title, genre, coverUrl, language, status, stats } = project
  const lastEdited = formatFriendlyDate(stats.lastUpdatedAt, t, now)

  return (
    // Far down the shelf nothing is laid out or painted before it comes into view.
    <li className="group relative min-w-0 [contain-intrinsic-height:auto_260px] [content-visibility:auto] [overflow-clip-margin:8px]">
      <button
        type="button"
        className="block w-full rounded-[3px] text-start outline-offset-4"
        onClick={() => openProject({ projectId: id })}
      >
        <span aria-hidden="true">
          <BookCover title={title} genre={genre} coverUrl={coverUrl} lang={language} size="shelf" />
        </span>
        <Text
          // Whether it is cut off is nothing to measure before the first picture.
          maxLines={isPainted ? 2 : 0}
          display="block"
          weight="semibold"
          lang={language}
          className="manuscript mt-3 line-clamp-2 leading-5 wrap-anywhere"
        >
          {title}
        </Text>
        <Text type="supporting" display="block">
          {`${formatStatusText(status, t)} · ${lastEdited}`}
        </Text>
      </button>
      <div className="absolute end-2 top-2 rounded-(--radius-element) bg-(--color-background-popover) opacity-0 group-focus-within:opacity-100 has-aria-expanded:opacity-100 [.group:hover>&]:opacity-100">
        {isPainted && <ProjectActions title={title} onDelete={() => onDelete(project)} />}
      </div>
    </li>
  )
})
