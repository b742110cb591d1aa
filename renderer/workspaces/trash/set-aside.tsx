/*
 * Reads and draws the two lists that sync leaves behind: conflicts to be decided and texts that
 * were replaced. Each list has a hook for its rows and pages and a component that takes them as
 * props, together with the id of the open row. Both components draw through Rows, which tells the
 * two kinds of row apart by whether they have a reason.
 */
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
} from '../../shell/index.ts'
import { nameOfRow } from './column-names.ts'
import { SHOWS_QUESTIONS } from './conflict.tsx'
import { TrashPages, TrashRow, TrashTable } from './trash-table.tsx'
import { PAGE_LENGTH, type Pages, usePages } from './use-trash.ts'

/** While there is something to decide about a row, nothing of it counts as replaced. */
const SHOWS = { shows: SHOWS_QUESTIONS }

/**
 * Pages are counted from zero here. Before the first reply the total counts as 0 and rows is
 * empty.
 */
export function useConflicts() {
  const [page, setPage] = useState(0)
  const read = useRead(
    `trash:conflicts:${page}`,
    async () => {
      // If this page turns out empty, the updater below steps back only while it is still the one
      // shown; whoever has paged on during the read stays where they are.
      const conflicts = await quillVane.listSyncConflicts({ offset: page * PAGE_LENGTH })
      // The last one of the last page is decided.
      if (page > 0 && conflicts.items.length === 0) setPage((shown) => (shown === page ? page - 1 : shown))
      return conflicts
    },
    SHOWS,
  )
  // With a PAGE_LENGTH of 20 and a total of 21, page 0 has a next page (21 > 20) and page 1 has
  // none (21 > 40 fails).
  const hasNextPage = (read.value?.total ?? 0) > (page + 1) * PAGE_LENGTH
  return { ...read, rows: read.value?.items ?? [], pages: { page, setPage, hasNextPage } }
}

export const useReplaced = () => usePages('replaced', (part) => quillVane.listSyncRecovery(part), SHOWS)

interface SetAsideProps {
  rows: readonly NamedRow[]
  pages: Pages
  openId: string | undefined
  onOpen: (row: NamedRow) => void
}

/** What was changed on two computers, and waits for its author. */
export function Conflicts({ rows, pages, openId, onOpen }: SetAsideProps) {
  const { t } = useTranslation()
  // An empty first page draws nothing, but an empty later page keeps its pager, so there is a way
  // back.
  if (rows.length === 0 && pages.page === 0) return null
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
      <TrashPages {...pages} />
    </>
  )
}

/**
 * Partial makes a lookup possibly undefined; Rows falls back to a general message for a reason
 * that is not listed.
 */
const REASONS: Partial<Record<string, MessageKey>> = {
  'recover-edited': 'trash.recoveryOfflineEdits',
  'conflict-deleted': 'trash.recoveryConflictDeleted',
  'prior-dataset-deletion': 'trash.recoveryPriorDatasetDeletion',
}

interface ReplacedProps extends SetAsideProps {
  rows: readonly SyncRecoveryEntry[]
}

/** Texts that another computer's have replaced. */
export function Replaced({ rows, pages, openId, onOpen }: ReplacedProps) {
  const { t } = useTranslation()
  // One action serves the whole list: while an export runs, the button of each row is disabled,
  // and a failure is told once below the table.
  const exporting = useAction((id: string) => quillVane.exportSyncRecovery({ id }), 'trash.exportFailed')
  if (rows.length === 0 && pages.page === 0) return null
  return (
    <>
      <Rows
        id="trash-replaced"
        title={t('trash.replaced')}
        about={t('trash.reason')}
        icon={<Icon icon={FileText} />}
        rows={rows}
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
      <TrashPages {...pages} />
    </>
  )
}

interface RowsProps extends Omit<SetAsideProps, 'pages'> {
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
  const day = new Intl.DateTimeFormat(lang, { month: 'short', day: 'numeric' })
  return (
    <TrashTable id={id} title={title} about={about} end="">
      {rows.map((row) => {
        const { name, part } = nameOfRow(row, t)
        // A conflict has no reason, so this is false and the novel's title fills the third column.
        // For a recovery entry the reason takes that column, and the title moves into the note
        // behind the name.
        const reason = 'reason' in row && t(REASONS[row.reason] ?? 'trash.recoveryUnknownReceipt')
        return (
          <TrashRow
            key={row.id}
            picture={icon}
            name={name}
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
