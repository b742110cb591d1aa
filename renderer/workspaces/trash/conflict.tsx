import { useEffect, useRef } from 'react'
import type { DataKind } from '../../../shared/requests/index.ts'
import type { ConflictingText, NamedRow, SyncConflictView } from '../../../shared/sync/conflicts.ts'
import { Button, Heading, SegmentedControl, SegmentedControlItem } from '../../kit/index.ts'
import {
  ErrorState,
  formatNotificationTime,
  ProseDiff,
  quillVane,
  StatusMessage,
  Textarea,
  useAction,
  useRead,
  useTranslation,
  useUnsavedForm,
} from '../../shell/index.ts'
import { nameOfColumn } from './column-names.ts'
import { TrashPanel } from './trash-panel.tsx'

/** Either side may be written on while it is open here, deleted, or brought back. */
export const SHOWS_QUESTIONS: readonly DataKind[] = [
  'conflicts',
  'novels',
  'outline',
  'assets',
  'relationships',
  'ledger',
  'plotlines',
  'memories',
  'style',
  'skills',
]

interface ConflictProps {
  conflict: NamedRow
  onClose: () => void
}

/** Something that says different things on two computers, and its author decides. */
export function Conflict({ conflict, onClose }: ConflictProps) {
  const { t, lang } = useTranslation()
  const { id, title, novelTitle, createdAt } = conflict
  const {
    value: view,
    error,
    refresh,
  } = useRead(`trash:conflict:${id}`, () => quillVane.readSyncConflict({ id }), { shows: SHOWS_QUESTIONS })
  const about = [novelTitle, formatNotificationTime(createdAt, lang)].filter(Boolean).join(' · ')
  if (view) return <Comparison view={view} about={about} refresh={refresh} onClose={onClose} />
  return (
    <TrashPanel title={title} about={about} onClose={onClose}>
      {view === null && <p>{t('trash.conflictGone')}</p>}
      {error !== undefined && (
        <ErrorState action={<Button label={t('common.retry')} clickAction={refresh} />}>
          {t('trash.recoveryLoadFailed')}
        </ErrorState>
      )}
    </TrashPanel>
  )
}

interface ComparisonProps {
  view: SyncConflictView
  about: string
  refresh: () => Promise<unknown>
  onClose: () => void
}

const mineIn = ({ texts }: SyncConflictView): Record<string, string> =>
  Object.fromEntries(texts.map(({ column, mine }) => [column, mine]))

function Comparison({ view, about, refresh, onClose }: ComparisonProps) {
  const { t } = useTranslation()
  const { id, evidenceId, texts } = view
  const form = useUnsavedForm(`quillVane_syncConflict:${id}`, mineIn(view))
  const { catchUp } = form
  const compared = useRef(view)
  useEffect(() => {
    if (compared.current.evidenceId === view.evidenceId) return
    compared.current = view
    catchUp(mineIn(view))
  }, [view, catchUp])
  // Whoever takes a whole text from the other computer takes it as it stands there now.
  const textOf = ({ column, theirs, isWhole }: ConflictingText) =>
    (isWhole && form.changes[column] !== undefined ? theirs : form.fields[column]) ?? ''
  const saving = useAction(async () => {
    const chosen = Object.fromEntries(texts.map((text) => [text.column, textOf(text)]))
    try {
      await quillVane.resolveSyncConflict({
        id,
        evidenceId,
        choice: 'merged',
        mergedJson: JSON.stringify(chosen),
      })
    } catch (error) {
      await refresh()
      throw error
    }
    form.end()
    onClose()
  }, 'trash.conflictFailed')
  return (
    <TrashPanel
      title={view.title}
      about={about}
      onClose={onClose}
      footer={
        <>
          {saving.error && <StatusMessage tone="error">{saving.error}</StatusMessage>}
          <div className="flex items-center gap-4">
            <span className="grow">{t('trash.conflictNote')}</span>
            <Button
              variant="primary"
              label={t('common.save')}
              isLoading={saving.isPending}
              onClick={() => void saving.run()}
            />
          </div>
        </>
      }
    >
      {texts.map((conflicting) => {
        const { column, mine, theirs, isWhole } = conflicting
        const label = nameOfColumn(column, t)
        const text = textOf(conflicting)
        const side = text === mine ? 'mine' : text === theirs ? 'theirs' : ''
        return (
          <section key={column} className="flex flex-col gap-2 not-first:mt-8">
            <header className="flex flex-wrap items-center justify-between gap-2">
              <Heading level={4} accessibilityLevel={3}>
                {label}
              </Heading>
              <SegmentedControl
                size="sm"
                label={label}
                value={side}
                onChange={(chosen) => form.change({ [column]: chosen === 'mine' ? mine : theirs })}
              >
                <SegmentedControlItem value="mine" label={t('trash.mine')} />
                <SegmentedControlItem value="theirs" label={t('trash.theirs')} />
              </SegmentedControl>
            </header>
            <ProseDiff before={mine} after={theirs} className="manuscript" />
            {isWhole ? (
              <p className="manuscript whitespace-pre-wrap">{text}</p>
            ) : (
              <Textarea
                label={t('trash.chosen')}
                width="100%"
                autoSize
                value={text}
                isDisabled={saving.isPending}
                onChange={(typed) => form.change({ [column]: typed })}
              />
            )}
          </section>
        )
      })}
    </TrashPanel>
  )
}
