/*
 * Sorts the promises opened by a plotline's timeline items into owed and kept, and draws each as
 * words beside a thread on the chapter axis. The items are walked twice, once for the promises
 * they open and once for the chapters in which promises are paid off, and the two results meet by
 * promiseRef. Words and thread get the same paid flag, due chapter and pay-off chapter, so they
 * tell the same story.
 */
import type { PlotlineTimelineItem, TimelinePromise } from '../../../../shared/story/index.ts'
import { Heading } from '../../../kit/index.ts'
import { StatusMessage, useTranslation } from '../../../shell/index.ts'
import { PromiseThread, type StoryAxis } from '../../../story/index.ts'

/** Words, and beside them a thread under the chapters; below them where there is no room. */
export const THREAD_ROW =
  'grid grid-cols-[minmax(0,1fr)_minmax(0,1.8fr)] items-center gap-x-6 border-t border-(--color-border) py-2 @max-[640px]:grid-cols-1'

const small = 'text-(length:--text-supporting-size) leading-5'

interface PromisesProps {
  effects: readonly PlotlineTimelineItem[]
  axis: StoryAxis
  /** A line that was given up owes nothing. */
  isAbandoned: boolean
}

/** What a plotline has promised its reader, and when that was or should be kept. */
export function PlotlinePromises({ effects, axis, isAbandoned }: PromisesProps) {
  const { t } = useTranslation()
  const promises = effects.flatMap(({ opensPromises }) => opensPromises)
  // A Map keeps the last entry for a key: if items of chapters 4 and 9, in that order, both pay
  // off one promise, it counts as kept in 9. A promise marked paid without a pay-off among these
  // effects has no entry.
  const keptIn = new Map(
    effects.flatMap(({ chapterOrder, paysOffPromises }) =>
      paysOffPromises.map(({ promiseRef }) => [promiseRef, chapterOrder] as const),
    ),
  )
  // In an abandoned line an unpaid promise falls into neither group and is not shown, while a paid
  // one stays under kept.
  const groups = [
    { id: 'owed', rows: promises.filter(({ paid }) => !paid && !isAbandoned) },
    { id: 'kept', rows: promises.filter(({ paid }) => paid) },
  ] as const
  return groups.map(
    ({ id, rows }) =>
      rows.length > 0 && (
        <section key={id} aria-labelledby={`promises-${id}`}>
          <Heading level={4} accessibilityLevel={3} id={`promises-${id}`} className="pb-2">
            {t(`ai.assistant.artifact.promise.${id}`)}{' '}
            <span className="font-normal text-(--color-text-secondary) tabular-nums">{rows.length}</span>
          </Heading>
          <ul>
            {rows.map((promise) => (
              <li key={promise.promiseRef} className={THREAD_ROW}>
                <div className="min-w-0">
                  <p className="wrap-anywhere">{promise.description}</p>
                  <PromiseState promise={promise} keptIn={keptIn.get(promise.promiseRef)} end={axis.end} />
                </div>
                <PromiseThread
                  axis={axis}
                  planted={promise.plantedChapterOrder}
                  due={promise.dueChapterOrder}
                  isPaid={promise.paid}
                  paidIn={keptIn.get(promise.promiseRef)}
                />
              </li>
            ))}
          </ul>
        </section>
      ),
  )
}

interface PromiseStateProps {
  promise: TimelinePromise
  keptIn: number | undefined
  /** The last written chapter. */
  end: number
}

function PromiseState({ promise: { paid, dueChapterOrder: due }, keptIn, end }: PromiseStateProps) {
  const { t } = useTranslation()
  // Late starts after the due chapter: due 5 with end 8 is late by 3, but due 5 with end 5 still
  // reads as due by 5.
  if (due !== null && !paid && due < end) {
    return (
      <StatusMessage tone="warning" announce={false} className={`${small} text-(--color-text-warning)`}>
        {t('ai.assistant.artifact.promise.late', { index: due, count: end - due })}
      </StatusMessage>
    )
  }
  return <p className={`${small} text-(--color-text-secondary)`}>{words()}</p>

  function words(): string {
    if (paid)
      return keptIn === undefined
        ? t('ai.assistant.artifact.promise.keptElsewhere')
        : t('ai.assistant.artifact.promise.keptIn', { index: keptIn })
    return due === null
      ? t('ai.assistant.artifact.promise.noDate')
      : t('ai.assistant.artifact.promise.dueBy', { index: due })
  }
}
