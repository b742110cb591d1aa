import { Download, FileText, GitCompareArrows } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { NamedRow, SyncRecoveryEntry } from '../../../shared/sync/conflicts.ts'
import { Button, Icon } from '../../kit/index.ts'
import {
  type MessageKey,
  quillVane,
  StatusMessage,
  useAction,
  useRead,
  useTranslation,
  WorkspacePagination,
} from '../../shell/index.ts'
import { nameOfColumn } from './column-names.ts'
import { TrashRow, TrashTable } from './trash-table.tsx'
import { PAGE_LENGTH } from './use-trash.ts'

const SHOWS = { shows: ['conflicts'] } as const

export function useConflicts() {
  const [page, setPage] = useState(0)
  const read = useRead(
    `trash:conflicts:${page}`,
    async () => {
      const conflicts = await quillVane.listSyncConflicts({ offset: page * PAGE_LENGTH })
      // The last one of the last page is decided.
      if (page > 0 && conflicts.items.length === 0) setPage((shown) => (shown === page ? page - 1 : shown))
      return conflicts
    },
    SHOWS,
  )
  return { ...read, page, setPage }
}

/** One more than a page, to learn whether there is another. */
export const useReplaced = (page: number) =>
  useRead(
    `trash:replaced:${page}`,
    () => quillVane.listSyncRecovery({ offset: page * PAGE_LENGTH, limit: PAGE_LENGTH + 1 }),
    SHOWS,
  )

interface SetAsideProps {
  rows: readonly NamedRow[]
  openId: string | undefined
  onOpen: (row: NamedRow) => void
}

interface ConflictsProps extends SetAsideProps {
  total: number
  page: number
  onPageChange: (page: number) => void
}

/** What was changed on two computers, and waits for its author. */
export function Conflicts({ rows, total, page, onPageChange, openId, onOpen }: ConflictsProps) {
  const { t } = useTranslation()
  if (rows.length === 0 && page === 0) return null
  // While a page is on its way nobody knows of those behind it.
  const totalPages = Math.max(page + 1, Math.ceil(total / PAGE_LENGTH))
  return (
    <>
      <Rows
        id="trash-conflicts"
        title={t('trash.conflicts')}
        about={t('trash.from')}
        icon={<Icon icon={GitCompareArrows} />}
        rows={rows}
        openId={openId}
        onOpen={onOpen}
      />
      {totalPages > 1 && (
        <WorkspacePagination
          page={page + 1}
          totalPages={totalPages}
          onPageChange={(next) => onPageChange(next - 1)}
        />
      )}
    </>
  )
}

const REASONS: Partial<Record<string, MessageKey>> = {
  'recover-edited': 'trash.recoveryOfflineEdits',
  'conflict-deleted': 'trash.recoveryConflictDeleted',
  'prior-dataset-deletion': 'trash.recoveryPriorDatasetDeletion',
}

interface ReplacedProps extends SetAsideProps {
  rows: readonly SyncRecoveryEntry[]
  page: number
  onPageChange: (page: number) => void
}

/** Texts that another computer's have replaced. */
export function Replaced({ rows, page, onPageChange, openId, onOpen }: ReplacedProps) {
  const { t } = useTranslation()
  const exporting = useAction((id: string) => quillVane.exportSyncRecovery({ id }), 'trash.exportFailed')
  const hasNextPage = rows.length > PAGE_LENGTH
  if (rows.length === 0 && page === 0) return null
  return (
    <>
      <Rows
        id="trash-replaced"
        title={t('trash.replaced')}
        about={t('trash.reason')}
        icon={<Icon icon={FileText} />}
        rows={rows.slice(0, PAGE_LENGTH)}
        openId={openId}
        onOpen={onOpen}
        actionsOf={({ id }) => (
          <Button
            variant="ghost"
            size="sm"
            isIconOnly
            icon={Download}
            label={t('trash.exportCopy')}
            isDisabled={exporting.isPending}
            onClick={() => void exporting.run(id)}
          />
        )}
      />
      {exporting.error && (
        <StatusMessage tone="error" className="mt-4">
          {exporting.error}
        </StatusMessage>
      )}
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
  rows: readonly (NamedRow | SyncRecoveryEntry)[]
  id: string
  title: string
  /** What the third column holds. */
  about: string
  icon: ReactNode
  actionsOf?: (row: NamedRow) => ReactNode
}

function Rows({ id, title, about, icon, rows, openId, onOpen, actionsOf }: RowsProps) {
  const { t, lang } = useTranslation()
  const day = new Intl.DateTimeFormat(lang, { month: 'numeric', day: 'numeric' })
  return (
    <TrashTable id={id} title={title} about={about} end="">
      {rows.map((row) => {
        const part = row.part && nameOfColumn(row.part, t)
        const reason = 'reason' in row && t(REASONS[row.reason] ?? 'trash.recoveryUnknownReceipt')
        return (
          <TrashRow
            key={row.id}
            picture={icon}
            name={row.title}
            note={[part, reason && row.novelTitle].filter(Boolean).join(' · ')}
            about={reason || row.novelTitle}
            end={day.format(row.createdAt)}
            isOpen={row.id === openId}
            onOpen={() => onOpen(row)}
            actions={actionsOf?.(row)}
          />
        )
      })}
    </TrashTable>
  )
}
