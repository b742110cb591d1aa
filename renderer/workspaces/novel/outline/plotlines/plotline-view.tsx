/*
 * Shows the plotlines of a project in sections: proposals to decide on, open threads under a
 * shared axis, and closed ones that are folded at first. One read brings plotlines, asset links
 * and proposals together; they are then arranged and grouped by plotline before the rows are
 * drawn. A row asks for editing by handing its plotline up, which mounts the dialog here. The
 * labels above the open threads take their places from the same axis as the rows, and are thinned
 * out where they would collide.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { ProjectRecord } from '../../../../../shared/novel/index.ts'
import type { ListedPlotline, PlotlineAssetLink } from '../../../../../shared/story/index.ts'
import { Heading, Icon } from '../../../../kit/index.ts'
import {
  cn,
  Delayed,
  ErrorState,
  GreyLines,
  quillVane,
  useRead,
  useTranslation,
} from '../../../../shell/index.ts'
import { ProposalRow, type StoryAxis, useStoryAxis } from '../../../../story/index.ts'
import { arrangePlotlines } from './arrange-plotlines.ts'
import { PlotlineDialog } from './plotline-dialog.tsx'
import { PLOTLINE_COLUMNS, PlotlineRow } from './plotline-row.tsx'

async function readPlotlines(projectId: string) {
  const novel = { projectId }
  // The three lists are asked for side by side. If one fails, the whole read fails, so the view
  // does not pair plotlines with links that are missing.
  const [plotlines, links, proposals] = await Promise.all([
    quillVane.listPlotlines(novel),
    quillVane.listPlotlineAssets(novel),
    quillVane.listPlotlineProposals(novel),
  ])
  return { plotlines, links, proposals }
}

/** The threads of the story: what the assistant has found, what is open, and what is over. */
export function PlotlineView({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  const { id: projectId, language } = project
  const { value, error, refresh } = useRead(`plotline view:${projectId}`, () => readPlotlines(projectId), {
    shows: ['plotlines', 'outline', 'assets'],
    projectId,
  })
  const axis = useStoryAxis(projectId)
  // The plotline as it was when its edit button was pressed. A later read does not replace it, so
  // the dialog keeps the version its author opened.
  const [edited, setEdited] = useState<ListedPlotline>()
  const [showsClosed, setShowsClosed] = useState(false)
  // Stands above the early return because hooks must run in the same order on each render; until
  // the first read is there it arranges an empty list.
  const { open, closed } = useMemo(() => arrangePlotlines(value?.plotlines ?? []), [value])
  const linksOf = useMemo(() => linksByPlotline(value?.links ?? []), [value])
  // Used in two places: alone when nothing could be read, and above the content when an earlier
  // value is still there to be shown.
  const failure = error !== undefined && (
    <ErrorState retry={refresh}>{t('assets.plotlines.loadFailed')}</ErrorState>
  )
  if (!value) {
    return (
      failure || (
        <Delayed>
          <GreyLines className="w-160 max-w-full" />
        </Delayed>
      )
    )
  }
  const { proposals, plotlines } = value
  // Open and closed plotlines share this list, so a row behaves the same in both sections.
  const list = (lines: readonly ListedPlotline[]) => (
    <ul>
      {lines.map((plotline) => (
        <PlotlineRow
          key={plotline.id}
          plotline={plotline}
          language={language}
          links={linksOf.get(plotline.id) ?? []}
          axis={axis}
          onEdit={setEdited}
        />
      ))}
    </ul>
  )
  return (
    <div className="flex flex-col gap-6">
      {failure}
      {plotlines.length === 0 && proposals.length === 0 && (
        <div>
          <p>{t('assets.plotlines.empty')}</p>
          <p className="text-(--color-text-secondary)">{t('assets.plotlines.emptyHint')}</p>
        </div>
      )}
      {proposals.length > 0 && (
        <section aria-labelledby="plotline-proposals" className="flex flex-col gap-3">
          <div>
            <Heading level={3} accessibilityLevel={2} id="plotline-proposals">
              {t('assets.plotlines.proposals.title', { count: proposals.length })}
            </Heading>
            <p className="text-(--color-text-secondary)">{t('assets.plotlines.proposals.hint')}</p>
          </div>
          {proposals.map((proposal) => (
            <div key={proposal.id} className="rounded-(--radius-container) bg-(--color-background-muted) p-4">
              <ProposalRow proposal={proposal} plotlines={plotlines} onDecided={refresh} />
            </div>
          ))}
        </section>
      )}
      {open.length > 0 && (
        <section aria-labelledby="open-plotlines">
          <div className={cn(PLOTLINE_COLUMNS, 'pb-2')}>
            <Heading level={3} accessibilityLevel={2} id="open-plotlines">
              {t('assets.plotlines.section.open', { count: open.length })}
            </Heading>
            <AxisLabels axis={axis} language={language} />
          </div>
          {list(open)}
        </section>
      )}
      {closed.length > 0 && (
        <section>
          <button
            type="button"
            aria-expanded={showsClosed}
            className="flex h-8 items-center gap-2 text-(--color-text-secondary)"
            onClick={() => setShowsClosed(!showsClosed)}
          >
            <Icon icon={showsClosed ? ChevronDown : ChevronRight} />
            {t('assets.plotlines.section.closed', { count: closed.length })}
          </button>
          {showsClosed && list(closed)}
        </section>
      )}
      {edited && (
        <PlotlineDialog
          key={edited.id}
          projectId={projectId}
          plotline={edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  )
}

function linksByPlotline(links: readonly PlotlineAssetLink[]): ReadonlyMap<string, PlotlineAssetLink[]> {
  const groups = new Map<string, PlotlineAssetLink[]>()
  // Keeps the order of the links within each plotline. Links for p, q, p give p two entries and q
  // one. A plotline without links gets no entry, so the caller falls back to an empty list.
  for (const link of links) groups.set(link.plotlineId, [...(groups.get(link.plotlineId) ?? []), link])
  return groups
}

/** Any closer, and one name would cover the next. */
const LABEL_ROOM = 18
/** Behind it stands the number of the last chapter. */
const END_OF_LABELS = 94

/** Above the threads: where volumes begin, and how far the book is written. */
function AxisLabels({ axis, language }: { axis: StoryAxis; language: string }) {
  return (
    <div
      aria-hidden="true"
      className="relative h-5 text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) tabular-nums @max-[760px]:hidden"
    >
      {labelled(axis).map(({ id, title, from }, index, shown) => {
        const place = axis.placeOf(from)
        // The next label that is shown, not the next volume: the room of a volume that was left
        // out goes to the label before it.
        const next = shown[index + 1]
        // With labels at 0 and 60, the first may be 60% wide and the last 34%, because the last
        // one ends at 94.
        const end = next ? axis.placeOf(next.from) : END_OF_LABELS
        return (
          <span
            key={id}
            lang={language}
            className="manuscript absolute truncate pe-2"
            style={{ insetInlineStart: `${place}%`, maxWidth: `${end - place}%` }}
          >
            {title}
          </span>
        )
      })}
      <span className="absolute end-0 text-(--color-text-accent)">{axis.end}</span>
    </div>
  )
}

/** The volumes whose names have room. */
function labelled({ volumes, placeOf }: StoryAxis): StoryAxis['volumes'] {
  const shown: StoryAxis['volumes'] = []
  // Expects the volumes in the order of the axis, since each is measured against the one shown
  // before it. For places 0, 10, 20 and 90, the second is left out for being 10 from the first,
  // the third is shown at a distance of 20, and the fourth lies beyond the limit of 85.
  for (const volume of volumes) {
    const place = placeOf(volume.from)
    const last = shown.at(-1)
    // Measured from the last label shown. Measured from the volume before, a run of short volumes
    // would hide each other although there is room by then.
    const isFree = !last || place - placeOf(last.from) >= LABEL_ROOM
    // Half a label's room is kept before the end, 94 - 18 / 2 = 85, so that the last name is not
    // cut down to nothing.
    if (isFree && place <= END_OF_LABELS - LABEL_ROOM / 2) shown.push(volume)
  }
  return shown
}
