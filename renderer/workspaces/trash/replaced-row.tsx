/*
 * Shows one recovery entry in a TrashPanel: its texts column by column, and a footer from which a
 * copy can be exported. The preview is read by the entry's id, while the title and the line below
 * it come from the entry itself, so they stand there before the preview has arrived.
 */
import type { NamedRow } from '../../../shared/sync/conflicts.ts'
import { Button, Heading } from '../../kit/index.ts'
import {
  ErrorState,
  formatNotificationTime,
  quillVane,
  StatusMessage,
  useAction,
  useRead,
  useTranslation,
} from '../../shell/index.ts'
import { nameOfColumn, nameOfRow } from './column-names.ts'
import { TrashPanel } from './trash-panel.tsx'

/** Texts that another computer's have replaced, open for reading. */
export function ReplacedRow({ entry, onClose }: { entry: NamedRow; onClose: () => void }) {
  const { t, lang } = useTranslation()
  const { id, createdAt } = entry
  // The id is part of the key, which tells the previews of different entries apart. As long as
  // preview is undefined, no sections are drawn.
  const {
    value: preview,
    error,
    refresh,
  } = useRead(`trash:replaced:${id}`, () => quillVane.previewSyncRecovery({ id }))
  // Kept apart from the read above: the button stays in the footer when the preview fails to load,
  // so the entry can still be exported.
  const exporting = useAction(() => quillVane.exportSyncRecovery({ id }), 'trash.exportFailed')
  return (
    <TrashPanel
      title={nameOfRow(entry, t).name}
      about={[entry.novelTitle, formatNotificationTime(createdAt, lang)].filter(Boolean).join(' · ')}
      onClose={onClose}
      footer={
        <>
          {exporting.error && <StatusMessage tone="error">{exporting.error}</StatusMessage>}
          <Button
            label={t('trash.exportCopy')}
            isLoading={exporting.isPending}
            onClick={() => void exporting.run()}
            className="self-end"
          />
        </>
      }
    >
      {error !== undefined && (
        <ErrorState action={<Button label={t('common.retry')} clickAction={refresh} />}>
          {t('trash.recoveryLoadFailed')}
        </ErrorState>
      )}
      {preview?.texts.map(({ column, text }) => (
        <section key={column} className="not-first:mt-6">
          <Heading level={4} accessibilityLevel={3}>
            {nameOfColumn(column, t)}
          </Heading>
          <p className="manuscript mt-1 whitespace-pre-wrap">{text}</p>
        </section>
      ))}
    </TrashPanel>
  )
}
