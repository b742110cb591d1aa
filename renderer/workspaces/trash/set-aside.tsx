import { FileText, GitCompareArrows } from 'lucide-react'
import type { ReactNode } from 'react'
import type { NamedRow } from '../../../shared/sync/conflicts.ts'
import { Icon } from '../../kit/index.ts'
import { quillVane, useRead, useTranslation, WorkspacePagination } from '../../shell/index.ts'
import { TrashRow, TrashTable } from './trash-table.tsx'
import { PAGE_LENGTH } from './use-trash.ts'

const SHOWS = { shows: ['conflicts'] } as const

export const useConflicts = () =>
  useRead('trash:conflicts', () => quillVane.listSyncConflicts({}), SHOWS).value?.items ?? []

/** One more than a page, to learn whether there is another. */
export const useReplaced = (page: number) =>
  useRead(
    `trash:replaced:${page}`,
    () => quillVane.listSyncRecovery({ offset: page * PAGE_LENGTH, limit: PAGE_LENGTH + 1 }),
    SHOWS,
  ).value ?? []

interface SetAsideProps {
  rows: readonly NamedRow[]
  openId: string | undefined
  onOpen: (row: NamedRow) => void
}

/** What was changed on two computers, and waits for its author. */
export function Conflicts({ rows, openId, onOpen }: SetAsideProps) {
  const { t } = useTranslation()
  if (rows.length === 0) return null
  return (
    <Rows
      id="trash-conflicts"
      title={t('trash.conflicts')}
      icon={<Icon icon={GitCompareArrows} />}
      rows={rows}
      openId={openId}
      onOpen={onOpen}
    />
  )
}

interface ReplacedProps extends SetAsideProps {
  page: number
  onPageChange: (page: number) => void
}

/** Texts that another computer's have replaced. */
export function Replaced({ rows, page, onPageChange, openId, onOpen }: ReplacedProps) {
  const { t } = useTranslation()
  const hasNextPage = rows.length > PAGE_LENGTH
  if (rows.length === 0 && page === 0) return null
  return (
    <>
      <Rows
        id="trash-replaced"
        title={t('trash.replaced')}
        icon={<Icon icon={FileText} />}
        rows={rows.slice(0, PAGE_LENGTH)}
        openId={openId}
        onOpen={onOpen}
      />
      {(page > 0 || hasNextPage) && (
        <WorkspacePagination
          page={page + 1}
          totalPages={page + (hasNextPage ? 2 : 1)}
          onPageChange={(next) => onPageChange(next - 1)}
        />
      )}
    </>
  )
}

interface RowsProps extends SetAsideProps {
  id: string
  title: string
  icon: ReactNode
}

function Rows({ id, title, icon, rows, openId, onOpen }: RowsProps) {
  const { t, lang } = useTranslation()
  const day = new Intl.DateTimeFormat(lang, { month: 'numeric', day: 'numeric' })
  return (
    <TrashTable id={id} title={title} about={t('trash.from')} end="">
      {rows.map((row) => (
        <TrashRow
          key={row.id}
          picture={icon}
          name={row.title}
          about={row.novelTitle}
          end={day.format(row.createdAt)}
          isOpen={row.id === openId}
          onOpen={() => onOpen(row)}
          actions={null}
        />
      ))}
    </TrashTable>
  )
}
