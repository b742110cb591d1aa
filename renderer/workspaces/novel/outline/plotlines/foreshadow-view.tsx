/*
 * Lists the foreshadowing of a novel in sections, one for each status that occurs. A single read
 * brings all lines; they are divided while drawing, so the sections and their counts cannot
 * disagree. Names and states are marked with the language of the novel, while the labels around
 * them follow the language of the program.
 */
import type { ProjectRecord } from '../../../../../shared/novel/index.ts'
import { FORESHADOW_STATUSES, type ForeshadowStatus } from '../../../../../shared/story/index.ts'
import { Badge, type BadgeVariant } from '../../../../kit/index.ts'
import {
  chapterName,
  cn,
  Delayed,
  ErrorState,
  GreyLines,
  quillVane,
  StatusMessage,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'

/**
 * Typed as a full record: a new status does not compile until it has a colour here.
 */
const VARIANTS: Record<ForeshadowStatus, BadgeVariant> = {
  overdue: 'warning',
  advancing: 'blue',
  planted: 'neutral',
  planned: 'neutral',
  resolved: 'green',
}

/**
 * Shared by the count and the chapter line, so that both stay equally quiet.
 */
const small = 'text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary)'

/** What keeps the reader waiting, by how far it has come. */
export function ForeshadowView({ project: { id: projectId, language } }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const {
    value: lines,
    error,
    refresh,
  } = useRead(`foreshadowing:${projectId}`, () => quillVane.listForeshadowLens({ projectId }), {
    shows: ['plotlines', 'outline'],
    projectId,
  })
  // Asked before the lines are looked at: an error replaces the whole list, even if lines are
  // there.
  if (error !== undefined) {
    return <ErrorState retry={refresh}>{t('assets.plotlines.loadFailed')}</ErrorState>
  }
  // Not read yet, which differs from an empty list: that one gets its own sentence below.
  if (!lines) {
    return (
      <Delayed>
        <GreyLines className="w-160 max-w-full" />
      </Delayed>
    )
  }
  if (lines.length === 0) return <p className="max-w-160">{t('assets.foreshadow.empty')}</p>
  // Sections follow the order of FORESHADOW_STATUSES, not that of the lines. Two planted lines and
  // one overdue give two sections, with the counts 2 and 1.
  return (
    <div className="flex max-w-200 flex-col gap-6">
      {FORESHADOW_STATUSES.map((status) => {
        // Filtering keeps the order in which the lines were read, so within a section nothing is
        // sorted anew.
        const group = lines.filter(({ foreshadowStatus }) => foreshadowStatus === status)
        // Leaves out the heading too, so a count of 0 is never shown.
        if (group.length === 0) return null
        return (
          <section key={status} aria-labelledby={`foreshadow-${status}`}>
            <h2 id={`foreshadow-${status}`} className="flex items-center gap-2 pb-2 font-normal">
              <Badge variant={VARIANTS[status]} label={t(`assets.foreshadow.status.${status}`)} />
              <span className={cn(small, 'tabular-nums')}>{group.length}</span>
            </h2>
            <ul>
              {group.map(({ id, name, lastEntryChapter, currentState }) => (
                <li key={id} className="border-t border-(--color-border) py-2">
                  <p lang={language} className="manuscript truncate font-semibold">
                    {name}
                  </p>
                  {status === 'overdue' && (
                    <StatusMessage
                      tone="warning"
                      announce={false}
                      className="text-(length:--text-supporting-size) text-(--color-text-warning)"
                    >
                      {t('assets.foreshadow.overdueHint')}
                    </StatusMessage>
                  )}
                  {lastEntryChapter && (
                    <p className={small}>
                      {t('assets.plotlines.lastAdvanced')} {chapterName(lastEntryChapter, t)}
                    </p>
                  )}
                  {currentState && (
                    <p lang={language} className="wrap-anywhere whitespace-pre-line">
                      {currentState}
                    </p>
                  )}
                </li>
              ))}
            </ul>
          </section>
        )
      })}
    </div>
  )
}
