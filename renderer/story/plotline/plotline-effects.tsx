/*
 * Loads the timeline of a plotline and shows what its chapters did to it, the last few at first
 * and the whole list on request. The exported hook does the reading, so other views can use the
 * same data without this layout. The list component handles loading, failure and emptiness before
 * it draws anything, then hands each entry to a small component that works out its kind and prints
 * only the details present.
 */
import { useState } from 'react'
import { plotlineEffectKind } from '../../../shared/story/index.ts'
import type { PlotlineTimelineItem } from '../../../shared/story/index.ts'
import { Badge, Button } from '../../kit/index.ts'
import { chapterName, ErrorState, quillVane, useRead, useTranslation } from '../../shell/index.ts'
import { plotlineEffectKeys } from './effect-keys.ts'

/** What each written chapter did to a plotline. */
export const usePlotlineEffects = ({ id: plotlineId, projectId }: { id: string; projectId: string }) =>
  useRead(`plotline effects:${plotlineId}`, () => quillVane.getPlotlineTimeline({ plotlineId }), {
    shows: ['plotlines', 'outline'],
    projectId,
  })

/** At first. */
const LATEST = 3

/** What the latest chapters did to a plotline and, when asked for, all of them. */
export function PlotlineEffects({ projectId, plotlineId }: { projectId: string; plotlineId: string }) {
  const { t } = useTranslation()
  const { value: effects, error, refresh } = usePlotlineEffects({ id: plotlineId, projectId })
  // Local to this component, so a fresh mount starts with the short list again.
  const [isWhole, setWhole] = useState(false)
  // With no data yet, a failure offers a retry and a pending read draws nothing, since `false`
  // renders as empty. Once there is data, it is shown even if an error is also reported.
  if (!effects) {
    return error !== undefined && <ErrorState retry={refresh}>{t('assets.plotlines.loadFailed')}</ErrorState>
  }
  // Loaded but empty, which is told apart from still loading by the check above.
  if (effects.length === 0)
    return <p className="text-(--color-text-secondary)">{t('assets.plotlines.noEffects')}</p>
  // The slice counts from the end and keeps the order: of seven effects it shows the fifth, sixth
  // and seventh, and the button offers all seven. With three or fewer there is nothing to unfold,
  // so no button appears.
  return (
    <div className="@container flex flex-col items-start gap-2">
      <ol className="grid w-full grid-cols-3 gap-x-6 gap-y-4 @max-[600px]:grid-cols-1">
        {(isWhole ? effects : effects.slice(-LATEST)).map((effect) => (
          <li key={effect.effectRef} className="min-w-0">
            <TimelineEffect effect={effect} />
          </li>
        ))}
      </ol>
      {effects.length > LATEST && (
        <Button
          variant="ghost"
          size="sm"
          className="-ms-2"
          aria-expanded={isWhole}
          label={
            isWhole
              ? t('assets.plotlines.latestEffects')
              : t('assets.plotlines.allEffects', { count: effects.length })
          }
          onClick={() => setWhole(!isWhole)}
        />
      )}
    </div>
  )
}

/**
 * Shared by the lesser lines of an effect, so they look alike.
 */
const small = 'text-(length:--text-supporting-size) leading-5 text-(--color-text-secondary) wrap-anywhere'

/** What one chapter did to a plotline. */
function TimelineEffect({ effect }: { effect: PlotlineTimelineItem }) {
  const { t } = useTranslation()
  const { chapterOrder, chapterTitle, meaning, newCurrentState, opensPromises, paysOffPromises, events } =
    effect
  // The two flags come from whether the promise lists have entries and are placed after the
  // spread, so they win over fields of the same name. The resulting kind picks both the badge's
  // label and its colour: green for a payoff or a resolution, neutral for the rest.
  const kind = plotlineEffectKind({
    ...effect,
    opens: opensPromises.length > 0,
    paysOff: paysOffPromises.length > 0,
  })
  // Each detail appears only if it is there: an order of 0 hides the chapter name, and a null due
  // chapter drops out of the joined line along with its separator.
  return (
    <>
      <p className="flex min-w-0 items-center gap-2">
        <Badge
          variant={kind === 'payoff' || kind === 'resolve' ? 'green' : 'neutral'}
          label={t(plotlineEffectKeys[kind])}
          className="shrink-0"
        />
        {chapterOrder > 0 && (
          <span className={`${small} truncate`}>
            {chapterName({ orderIndex: chapterOrder, title: chapterTitle }, t)}
          </span>
        )}
      </p>
      {meaning && <p className="mt-1 wrap-anywhere whitespace-pre-line select-text">{meaning}</p>}
      {newCurrentState && (
        <p className={small}>{t('assets.plotlines.newState', { state: newCurrentState })}</p>
      )}
      {opensPromises.map(({ promiseRef, description, dueChapterOrder }) => (
        <p key={promiseRef} className={small}>
          {[
            t('assets.plotlines.opensPromise', { promise: description }),
            dueChapterOrder !== null && t('assets.plotlines.dueBy', { index: dueChapterOrder }),
          ]
            .filter(Boolean)
            .join(' · ')}
        </p>
      ))}
      {paysOffPromises.map(({ promiseRef, description }) => (
        <p key={promiseRef} className={small}>
          {t('assets.plotlines.paysOffPromise', { promise: description })}
        </p>
      ))}
      {events.length > 0 && (
        <p className={small}>
          {t('assets.plotlines.viaEvents', { events: events.map(({ name }) => name).join(' · ') })}
        </p>
      )}
    </>
  )
}
