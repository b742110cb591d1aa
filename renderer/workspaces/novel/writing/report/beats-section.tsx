/*
 * Shows the beats of a chapter report twice, as icons along a track and as a list with their
 * quotes, and lets the author start or repeat the search for them. The report supplies the beats
 * and what is known about an earlier search, while `useBeatSearch` supplies the state of the
 * current one. Beats with a position pass through `layoutBeatMarkers` to reach the track; the list
 * takes them with or without one. Refusals, cached answers and errors each become a message below.
 */
import {
  ArrowDownToLine,
  Eye,
  FishingHook,
  Gavel,
  Hand,
  type LucideIcon,
  Split,
  Sprout,
  TrendingUp,
} from 'lucide-react'
import type {
  BeatAnnotationOutcome,
  BeatType,
  ChapterReport,
  PlacedBeat,
} from '../../../../../shared/review/index.ts'
import { Button, Icon } from '../../../../kit/index.ts'
import {
  actionErrorKey,
  type MessageKey,
  reasonKeys,
  StatusMessage,
  Tooltip,
  useTranslation,
} from '../../../../shell/index.ts'
import { layoutBeatMarkers } from './beat-markers.ts'
import { ReportNote, ReportSection } from './report-section.tsx'
import { useBeatSearch } from './use-beat-search.ts'

/**
 * Being a `Record` over `BeatType`, it fails to compile when a new kind of beat has no icon. The
 * track and the list share it, so an icon on the one can be looked up in the other.
 */
const ICONS: Record<BeatType, LucideIcon> = {
  setup: Sprout,
  suppression: ArrowDownToLine,
  payoff_facesmack: Hand,
  payoff_reveal: Eye,
  payoff_powerup: TrendingUp,
  payoff_revenge: Gavel,
  turn: Split,
  hook: FishingHook,
}

/** The panel has one width, and so has the track in it. */
const TRACK_PX = 279
/**
 * Has to agree with the `size-6` of the markers and the `h-6` of the strip. On 279 px eleven
 * glyphs take 264 and fit side by side; twelve would take 288, so from there on they are spread
 * evenly and overlap a little.
 */
const GLYPH_PX = 24

interface BeatsSectionProps {
  report: ChapterReport
  language: string
}

/** What each passage does to its reader, once the author has had a model look for it. */
export function BeatsSection({ report, language }: BeatsSectionProps) {
  const { t, lang } = useTranslation()
  const { beats: found, beatAnnotationMeta: meta } = report
  const { isPending, outcome, error, search } = useBeatSearch(report.chapterId)
  const title = t('editor.report.beats.title')
  // Comes after the hooks, which have to run on every render. A chapter this short gets no button
  // to search with.
  if (meta.isTooShort) {
    return (
      <ReportSection title={title}>
        <ReportNote>{t('editor.report.beats.tooShort')}</ReportNote>
      </ReportSection>
    )
  }
  const beats = found?.beats ?? []
  // A stale annotation counts as known: its beats are not shown, but the button offers to search
  // again and not for the first time.
  const isKnown = found !== null || meta.hasStaleAnnotation
  // Entries that do not apply are falsy and are filtered out before joining. The order is
  // explained only if at least one beat has a position, since otherwise there is no track.
  const notes = [
    beats.some(({ positionRatio }) => positionRatio !== null) && t('editor.report.beats.order'),
    found?.model && t('editor.report.beats.generatedBy', { model: found.model.modelId }),
    t('editor.report.beats.estimate', { tokens: meta.estimatedTokens.toLocaleString(lang) }),
  ]
  return (
    <ReportSection
      title={title}
      count={beats.length}
      aside={
        <Button
          variant="ghost"
          size="sm"
          label={t(
            isPending
              ? 'editor.report.beats.annotating'
              : isKnown
                ? 'editor.report.beats.regenerate'
                : 'editor.report.beats.generate',
          )}
          isDisabled={isPending}
          className="-me-2.5"
          onClick={search}
        />
      }
    >
      {beats.length > 0 && (
        <>
          <BeatStrip beats={beats} />
          <BeatList beats={beats} language={language} />
        </>
      )}
      {found && beats.length === 0 && <p>{t('editor.report.beats.none')}</p>}
      {!found && (
        <p>{t(meta.hasStaleAnnotation ? 'editor.report.beats.stale' : 'editor.report.beats.empty')}</p>
      )}
      {outcome?.status === 'refused' && (
        <StatusMessage tone={outcome.reason === 'too_short' ? 'neutral' : 'warning'}>
          {t(refusalKey(outcome))}
        </StatusMessage>
      )}
      {outcome?.status === 'ok' && outcome.fromCache && (
        <StatusMessage>{t('editor.report.beats.cached')}</StatusMessage>
      )}
      {error !== undefined && (
        <StatusMessage tone="error">{t(actionErrorKey(error, 'common.actionFailed'))}</StatusMessage>
      )}
      <ReportNote>{notes.filter(Boolean).join(' ')}</ReportNote>
    </ReportSection>
  )
}

function refusalKey({
  reason,
  failureReason,
}: Extract<BeatAnnotationOutcome, { status: 'refused' }>): MessageKey {
  // There is no default on purpose of the return type: a reason added to the union without a case
  // here no longer type-checks.
  switch (reason) {
    case 'too_short':
      return 'editor.report.beats.tooShort'
    case 'no_model_provider':
    case 'missing_credential':
      return 'dashboard.compose.noModel'
    case 'chapter_not_found':
      return 'common.error.notFound'
    case 'persist_failed':
      return 'notifications.reason.notSaved'
    case 'model_failed':
      // A failure reason that has no entry of its own falls back to the general message.
      return reasonKeys[failureReason ?? ''] ?? 'common.actionFailed'
  }
}

/** The beats along the chapter. What they are stands in the list below. */
function BeatStrip({ beats }: { beats: readonly PlacedBeat[] }) {
  const { t } = useTranslation()
  // Leaves out beats whose position is unknown and narrows the type for the rest. From here on,
  // indexes refer to `placed` and not to `beats`.
  const placed = beats.flatMap(({ positionRatio, ...beat }) =>
    positionRatio === null ? [] : [{ ...beat, positionRatio }],
  )
  if (placed.length === 0) return null
  const ratios = placed.map(({ positionRatio }) => positionRatio)
  // Hidden from assistive technology, with tooltips that never open on focus: the list below says
  // the same in words.
  return (
    <div
      aria-hidden="true"
      className="relative h-6 before:absolute before:inset-x-0 before:top-3 before:border-t before:border-(--color-border-emphasized)"
    >
      {layoutBeatMarkers(ratios, TRACK_PX, GLYPH_PX).map(({ index, center }) => {
        // The layout answers in order of position, so `index` leads back to the beat. For the
        // ratios 1 and 0.98 the first marker returned has index 1. Its centre less half a glyph
        // gives the left edge: a lone beat at 0.5 has its centre at 12 + 0.5 × 255 = 139.5 and
        // starts at 127.5.
        const { type, note } = placed[index]!
        return (
          <Tooltip
            key={index}
            content={describeBeat(t(`editor.report.beats.${type}`), note)}
            focusTrigger="never"
          >
            <span
              style={{ left: center - GLYPH_PX / 2 }}
              className="absolute top-0 grid size-6 place-items-center rounded-full bg-(--color-background-surface)"
            >
              <Icon icon={ICONS[type]} />
            </span>
          </Tooltip>
        )
      })}
    </div>
  )
}

const describeBeat = (kind: string, note: string) => (note === '' ? kind : `${kind} · ${note}`)

/**
 * Rows are keyed by kind, paragraph and quote and not by their place, so a beat keeps its row when
 * a new search puts others before it. An empty note sets no `title` at all.
 */
function BeatList({ beats, language }: { beats: readonly PlacedBeat[]; language: string }) {
  const { t } = useTranslation()
  return (
    <ol className="grid grid-cols-[16px_auto_minmax(0,1fr)] items-center gap-x-2">
      {beats.map(({ type, quote, note, paragraphIndex }) => (
        <li
          key={`${type} ${paragraphIndex} ${quote}`}
          title={note || undefined}
          className="col-span-full grid h-6.5 grid-cols-subgrid items-center"
        >
          <Icon icon={ICONS[type]} color="secondary" />
          <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
            {t(`editor.report.beats.${type}`)}
          </span>
          <span lang={language} className="manuscript truncate">
            {quote}
          </span>
        </li>
      ))}
    </ol>
  )
}
