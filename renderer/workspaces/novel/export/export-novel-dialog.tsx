/*
 * Lets an author choose settings and chapters, shows the beginning of the resulting file, and
 * exports it on demand. Settings and chosen chapter ids are folded into one memoized input, which
 * feeds both the preview hook and the export call, so what is shown and what is written rest on
 * the same choices. While an export runs, no preview is asked for, the form is disabled and the
 * dialog stays open. A change of settings or chapters wipes the last result from the footer, since
 * it spoke of another input. The settings are remembered for the project only once an export has
 * succeeded.
 */
import { useMemo, useState } from 'react'
import type { ChapterSummary, ExportNovelInput, ProjectRecord } from '../../../../shared/novel/index.ts'
import { Button, Text } from '../../../kit/index.ts'
import {
  quillVane,
  settleEditors,
  StatusMessage,
  TaskDialog,
  TextAroundName,
  useAction,
  useAppStore,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { type ChapterRange, ExportForm } from './export-form.tsx'
import { exportPreferencesStore, type ExportSettings, purposeOf, settingsFor } from './export-settings.ts'
import { useExportPreview } from './use-export-preview.ts'

interface ExportNovelDialogProps {
  project: ProjectRecord
  onClose: () => void
}

/** Makes a file of the novel, and shows beforehand how it will begin. */
export function ExportNovelDialog({ project, onClose }: ExportNovelDialogProps) {
  const { t } = useTranslation()
  const { id: projectId, title, language, submissionPlatform } = project
  // Empty until the list has been read, so the searches below find nothing and there is no range
  // yet.
  const { value: chapters = [] } = useRead(
    `chapters:${projectId}`,
    () => quillVane.listChapters({ projectId }),
    { shows: ['outline', 'prose'], projectId },
  )
  const selectedChapterId = useAppStore((store) => store.selectedChapterId)
  // The store is made once, with the project id of the first render, and serves both the first
  // read and the later save.
  const [preferences] = useState(() => exportPreferencesStore(projectId))
  // Remembered settings win as a whole; the defaults are used only when none can be read. The
  // "serial" values come last and settle format and switches, but they hold neither platform nor
  // author, so a platform such as "jjwxc" survives.
  const [settings, setSettings] = useState<ExportSettings>(
    () =>
      preferences.read() ?? {
        format: 'txt',
        exportPreset: submissionPlatform ?? 'generic',
        author: '',
        includeTitlePage: false,
        includeChapterTitles: true,
        includeAuthorNotes: false,
        ...settingsFor('serial'),
      },
  )
  // Worked out once and then kept beside the settings. Choosing "custom" changes no setting, so
  // working it out again would give "serial" for untouched serial settings and the choice would
  // not hold.
  const [purpose, setPurpose] = useState(() => purposeOf(settings))
  /** Others may add and delete chapters meanwhile: the chosen ones stay the same. */
  const [part, setPart] = useState<ReadonlySet<string>>()
  const isInPart = ({ id }: ChapterSummary) => part?.has(id) ?? false
  // Positions are found anew from the ids at each render. With b and c chosen from a, b, c, d the
  // range is 1 to 2; after a chapter is added in front it is 2 to 3. With nothing chosen the
  // search gives -1 and the range is undefined, which means the whole novel.
  const first = chapters.findIndex(isInPart)
  const range = first < 0 ? undefined : { from: first, to: chapters.findLastIndex(isInPart) }

  // Both ends of a range belong to it, but slice leaves its end out: hence the 1.
  const idsIn = ({ from, to }: ChapterRange) => chapters.slice(from, to + 1).map(({ id }) => id)
  // The same chapters stay the same settings, however often the list is read.
  const chosenIds = range && idsIn(range).join(' ')
  // The preview hook compares this object by identity, so a new one means a new request. The ids
  // are joined into a string because strings compare by value, while a fresh array would differ at
  // each render. They are split at spaces again, so an id must not contain one. Without a range,
  // chapterIds is left out altogether.
  const input = useMemo<ExportNovelInput>(() => {
    const { format, ...options } = settings
    return {
      projectId,
      format,
      options: { ...options, ...(chosenIds && { chapterIds: chosenIds.split(' ') }) },
    }
  }, [projectId, settings, chosenIds])

  const exporting = useAction(async () => {
    // Has to come first: the export should find what open editors have not yet saved.
    await settleEditors()
    const outcome = await quillVane.exportNovel(input)
    // An "empty" outcome or a failure leaves the remembered settings as they were.
    if (outcome.status === 'exported') preferences.save(settings)
    return outcome
  }, 'novel.export.error')
  const [outcome, setOutcome] = useState<Awaited<ReturnType<typeof exporting.run>>>()
  const { isPending: isExporting, error } = exporting
  // Pausing during an export does not change the input, so a preview already answered is not asked
  // for again afterwards.
  const { preview, hasFailed } = useExportPreview(input, !isExporting)
  /** The last one stays until the next is there. */
  const [shown, setShown] = useState(preview)
  // Setting state while rendering makes React render again at once. The comparison ends this after
  // one round, and an undefined preview never replaces the one on show.
  if (preview && preview !== shown) setShown(preview)

  // Both have to go: the footer puts an error before any outcome, and an outcome before the
  // chapter count.
  const forgetOutcome = () => {
    setOutcome(undefined)
    exporting.clearError()
  }
  const start = async () => {
    if (isExporting) return
    // Cleared before the run, so that an earlier success is not on show while the new export is
    // still going.
    setOutcome(undefined)
    setOutcome(await exporting.run())
  }
  return (
    <TaskDialog
      isOpen
      size="lg"
      purpose={isExporting ? 'required' : 'form'}
      aria-busy={isExporting}
      title={
        <TextAroundName text={t('novel.export.dialogTitle')} lang={language}>
          {title}
        </TextAroundName>
      }
      closeLabel={isExporting ? undefined : t('common.close')}
      onOpenChange={() => {
        if (!isExporting) onClose()
      }}
      footer={
        <div className="flex items-center justify-end gap-2">
          <div className="me-auto min-w-0">
            {error ? (
              <StatusMessage tone="error">{error}</StatusMessage>
            ) : outcome?.status === 'exported' ? (
              <StatusMessage tone="success">
                {t('novel.export.done', { count: outcome.chapterCount, path: outcome.filePath ?? '' })}
              </StatusMessage>
            ) : outcome?.status === 'empty' ? (
              <StatusMessage tone="warning">{t('novel.export.empty')}</StatusMessage>
            ) : (
              shown && (
                <Text type="supporting">{t('novel.export.chapterCount', { count: shown.chapterCount })}</Text>
              )
            )}
          </div>
          <Button
            variant="ghost"
            label={t(outcome?.status === 'exported' ? 'common.close' : 'common.cancel')}
            isDisabled={isExporting}
            onClick={onClose}
          />
          <Button
            variant="primary"
            label={t('novel.export.submit')}
            isLoading={isExporting}
            onClick={() => void start()}
          />
        </div>
      }
    >
      <div className="grid grid-cols-[320px_minmax(0,1fr)] gap-6 @max-[640px]:grid-cols-1">
        <ExportForm
          settings={settings}
          purpose={purpose}
          chapters={chapters}
          language={language}
          range={range}
          currentChapter={Math.max(
            0,
            chapters.findIndex(({ id }) => id === selectedChapterId),
          )}
          isDisabled={isExporting}
          onChange={(changed, chosenPurpose) => {
            setSettings(changed)
            setPurpose(chosenPurpose)
            forgetOutcome()
          }}
          onRangeChange={(changed) => {
            // Ids are stored instead of positions, because positions shift when the list changes.
            // Undefined goes back to the whole novel.
            setPart(changed && new Set(idsIn(changed)))
            forgetOutcome()
          }}
        />
        <PreviewSheet
          text={shown?.text}
          isLoading={preview === undefined && !hasFailed}
          hasFailed={hasFailed}
          language={language}
        />
      </div>
    </TaskDialog>
  )
}

interface PreviewSheetProps {
  text: string | undefined
  /**
   * Can be true while text still holds the previous preview, which then stays readable.
   */
  isLoading: boolean
  hasFailed: boolean
  language: string
}

/** The beginning of the file. */
function PreviewSheet({ text, isLoading, hasFailed, language }: PreviewSheetProps) {
  const { t } = useTranslation()
  return (
    <section
      aria-label={t('novel.export.preview')}
      aria-busy={isLoading}
      // The keyboard has to scroll it.
      tabIndex={0}
      className="h-0 min-h-[max(100%,453px)] overflow-y-auto rounded-(--radius-container) bg-(--color-background-body) ps-5 pe-2 pt-5 [scrollbar-gutter:stable]"
    >
      {hasFailed ? (
        <StatusMessage tone="warning">{t('novel.export.previewFailed')}</StatusMessage>
      ) : (
        <article
          lang={language}
          className="manuscript min-h-full rounded-t-(--radius-inner) border border-b-0 border-(--color-border) bg-(--color-background-surface) p-6 leading-6 wrap-anywhere whitespace-pre-wrap"
        >
          {text}
        </article>
      )}
    </section>
  )
}
