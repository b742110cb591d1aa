/*
 * Chooses the figure that belongs to a section of the report and turns the snapshot's statistics
 * into rows for the chapter chart. Sections without a figure, and statistics counted by another
 * method, yield nothing. The three track components work alike: they derive rows from the
 * snapshot, return null if there is too little to show, and wrap the chart in a titled frame with
 * a legend. Rows and tables are memoized because components further down depend on their identity
 * to avoid drawing or writing them again.
 */
import { useMemo } from 'react'
import type { MarkdownReport, ReportSectionKey } from '../../../../../shared/research/index.ts'
import { useTranslation } from '../../../../shell/index.ts'
import { CastNetwork } from './cast-network.tsx'
import { type ChapterTrack, ChapterTracks, type TrackMark } from './chapter-tracks.tsx'
import { LegendGlyph } from './glyph.tsx'
import { entitiesOf, namedChapter } from './named.ts'
import { OpeningRuler } from './opening-ruler.tsx'
import { PromiseArcs } from './promise-arcs.tsx'
import { ReportFigure } from './report-figure.tsx'
import { LEVELS } from './shapes.ts'

interface LeadFigureProps {
  section: ReportSectionKey
  snapshot: MarkdownReport
}

/** What was counted in the book, where a section speaks of it. */
export function ReportLeadFigure({ section, snapshot }: LeadFigureProps) {
  // Earlier figures lack what these are drawn from.
  if (snapshot.statistics.method !== 'word-segments-v2') return null
  if (section === 'opening') return <OpeningRuler snapshot={snapshot} />
  if (section === 'readerPayoff') return <PromiseArcs snapshot={snapshot} />
  if (section === 'worldbuilding') return <TermTracks snapshot={snapshot} />
  if (section === 'plot') return <PaceTracks snapshot={snapshot} />
  // The presence rows below do not depend on `cast`, so a snapshot without it still gets them,
  // just not the network.
  if (section !== 'characters') return null
  return (
    <>
      {snapshot.cast && <CastNetwork snapshot={snapshot} />}
      <CastTracks snapshot={snapshot} />
    </>
  )
}

type FigureProps = Pick<LeadFigureProps, 'snapshot'>

/**
 * A chapter without dialogue data counts as 0, through the default.
 */
const sumOf = (values: readonly number[] = []) => values.reduce((sum, value) => sum + value, 0)

const BEATS = ['setup', 'rise', 'twist', 'payoff'] as const

function PaceTracks({ snapshot }: FigureProps) {
  const { t, lang } = useTranslation()
  const { chapters } = snapshot.statistics
  const tracks = useMemo((): ChapterTrack[] => {
    // Leads from a chapter's number to its column. If the part that was read starts at ordinal 40,
    // chapter 41 is column 0.
    const places = new Map(chapters.map(({ ordinal }, index) => [ordinal + 1, index]))
    const beats = (snapshot.rhythm ?? []).flatMap(({ chapter, beat = 'setup', label }): TrackMark[] => {
      // A beat with no chapter, or with one that was not measured, is dropped rather than moved to
      // a neighbour.
      const index = chapter === undefined ? undefined : places.get(chapter)
      return index === undefined ? [] : [{ index, glyph: beat, text: label }]
    })
    const endings = chapters.flatMap(({ closing }, index): TrackMark[] =>
      closing ? [{ index, glyph: closing, text: t(`reportReader.figure.form.${closing}`) }] : [],
    )
    // Beats are taken in the order of the report, but the row needs them by column to recognise
    // several in one chapter. The sort is stable, so among those the one listed first is the one
    // drawn. Endings are built in column order and need no sorting.
    const byPlace = (one: TrackMark, other: TrackMark) => one.index - other.index
    return [
      {
        kind: 'bars',
        id: 'length',
        label: t('reportReader.figure.characters'),
        values: chapters.map(({ characters }) => characters),
        format: (value) => value.toLocaleString(lang),
      },
      {
        kind: 'bars',
        id: 'spoken',
        tone: 'accent',
        label: t('reportReader.figure.dialogueShare'),
        values: chapters.map(({ dialogue, characters }) =>
          Math.round((100 * sumOf(dialogue)) / Math.max(1, characters)),
        ),
        // The value is already a whole percentage: 1200 spoken characters of 4000 arrive here as
        // 30.
        format: (value) => `${value}%`,
      },
      ...(beats.length > 0
        ? [
            {
              kind: 'marks' as const,
              id: 'rhythm',
              label: t('reportReader.rhythm'),
              marks: beats.toSorted(byPlace),
            },
          ]
        : []),
      { kind: 'marks', id: 'closing', label: t('reportReader.figure.closing'), marks: endings },
    ]
  }, [snapshot, chapters, t, lang])
  // Has to stay below the hooks, which must run in the same order on every render.
  if (chapters.length === 0) return null
  const title = t('reportReader.figure.pace')
  const legend =
    tracks.some(({ id }) => id === 'rhythm') &&
    BEATS.map((beat) => (
      <span key={beat}>
        <LegendGlyph glyph={beat} />
        {t(`reportReader.beat.${beat}`)}
      </span>
    ))
  return (
    <ReportFigure title={title} legend={legend}>
      <ChapterTracks chapters={chapters} tracks={tracks} label={title} />
    </ReportFigure>
  )
}

function CastTracks({ snapshot }: FigureProps) {
  const { t } = useTranslation()
  const { chapters } = snapshot.statistics
  // A new array comes back from each call, so without this memo the rows and the table below would
  // be rebuilt on every render.
  const people = useMemo(() => entitiesOf(snapshot, 'cast'), [snapshot])
  const tracks = useMemo(
    () =>
      people.map(({ name, mentions }): ChapterTrack => ({
        kind: 'heat',
        id: name,
        label: name,
        values: mentions,
        // Counts stay numbers until the tip asks for them; the heat levels are worked out from the
        // numbers.
        format: (count) => t('reportReader.figure.mentionCount', { count }),
      })),
    [people, t],
  )
  // A new object here makes the hidden table start writing from its first row again, so it may
  // change only along with its contents.
  const table = useMemo(
    () => ({
      head: [
        t('reportReader.figure.person'),
        ...chapters.map((chapter) => namedChapter(chapter, chapters, t)),
      ],
      rows: people.map(({ name, mentions }) => [name, ...mentions]),
    }),
    [people, chapters, t],
  )
  // With a single person there is nobody to compare, and the section goes without this figure.
  if (people.length < 2) return null
  const title = t('reportReader.figure.presence')
  const legend = (
    <span className="presence-key">
      {t('reportReader.figure.fewer')}
      {LEVELS.map((level) => (
        <i key={level} data-level={level} />
      ))}
      {t('reportReader.figure.more')}
    </span>
  )
  return (
    <ReportFigure title={title} legend={legend} table={table}>
      <ChapterTracks chapters={chapters} tracks={tracks} label={title} />
    </ReportFigure>
  )
}

function TermTracks({ snapshot }: FigureProps) {
  const { t } = useTranslation()
  const terms = useMemo(() => entitiesOf(snapshot, 'term'), [snapshot])
  // The explanation is found by an exact match of the name. A term without one keeps a plain label
  // that cannot be focused. `first.unit` is a column, the same index that the values use.
  const tracks = useMemo(
    () =>
      terms.map(({ name, mentions, first }): ChapterTrack => ({
        kind: 'dots',
        id: name,
        label: name,
        values: mentions,
        hint: snapshot.terms?.find(({ term }) => term === name)?.gloss,
        first: first?.unit,
        format: (count) => t('reportReader.figure.mentionCount', { count }),
      })),
    [terms, snapshot, t],
  )
  // Checked after the hooks, as in the other figures, so that their order does not depend on the
  // data.
  if (terms.length < 2) return null
  const title = t('reportReader.figure.terms')
  const legend = (
    <span>
      <i className="report-swatch" data-kind="term" />
      {t('reportReader.figure.firstAppearance')}
    </span>
  )
  return (
    <ReportFigure title={title} legend={legend}>
      <ChapterTracks chapters={snapshot.statistics.chapters} tracks={tracks} label={title} />
    </ReportFigure>
  )
}
