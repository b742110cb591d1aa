/*
 * Draws two steps of settling a chapter. The preparation shows how many records of each kind there
 * are to look through, whether the result holds the records or only their numbers, together with
 * what is left from earlier chapters and any warnings. The draft shows just how many points are
 * still undecided. Both pass a failed call to the generic renderer.
 */
import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { isRecord, parsedRecord } from '../../../../shared/json.ts'
import { type MessageKey, useTranslation } from '../../../shell/index.ts'
import { Titled } from '../documents/titled.tsx'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { hasFailed, textOf } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { ToolWarnings } from '../tool-warnings.tsx'

/**
 * The names are the keys looked up in the recorded part of the result, and their order is the
 * order of the rows. A kind that isn't listed here is neither shown nor counted.
 */
const SECTIONS: readonly [name: string, labelKey: MessageKey][] = [
  ['events', 'ai.assistant.story.events'],
  ['states', 'ai.assistant.story.states'],
  ['knowledge', 'ai.assistant.story.beliefs'],
  ['awareness', 'ai.assistant.story.awareness'],
  ['plotlines', 'ai.assistant.story.plotlines'],
]

/** What the story record has of a chapter that is about to be settled. */
export function SettlementPreparationRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const result = parsedRecord(item.resultPreview)
  // Earlier versions gave the records themselves, each kind as a list.
  const { title, recorded = Array.isArray(result.events) ? result : undefined, fromEarlier } = result
  // Also catches a result that has neither recorded nor a list of events, as there is nothing to
  // count in it.
  if (hasFailed(item) || !isRecord(recorded)) return <GenericToolRenderer item={item} />
  // Kinds with nothing in them drop out. Two events in a list, states given as 3 and knowledge as
  // 0 make two rows, 2 and 3, and a total of 5 in the header.
  const counts = SECTIONS.map(([name, labelKey]) => {
    const told = recorded[name]
    // Number gives NaN for a missing kind, which the fallback turns into 0.
    const count = Array.isArray(told) ? told.length : Number(told) || 0
    return { labelKey, count }
  }).filter(({ count }) => count > 0)
  const { promises, claims } = isRecord(fromEarlier) ? fromEarlier : {}
  // Kept apart from counts, so they don't enter the total in the header. The line appears if
  // either is above 0: 2 promises and no claims still show it, with 0 for the claims.
  const [open, held] = [Number(promises) || 0, Number(claims) || 0]
  return (
    <ToolDisclosure
      item={item}
      label={
        <Titled textKey="ai.assistant.story.review" document={{ kind: 'chapter', title: textOf(title) }} />
      }
      trailing={
        counts.length > 0 && (
          <span className="shrink-0 tabular-nums">
            {t('ai.assistant.story.toReview', {
              count: counts.reduce((sum, { count }) => sum + count, 0),
            })}
          </span>
        )
      }
    >
      {counts.length === 0 ? (
        <p className="mt-2 ps-5">{t('ai.assistant.story.nothing')}</p>
      ) : (
        <dl className="mt-2 grid grid-cols-[auto_1fr] gap-x-4 gap-y-1 ps-5">
          {counts.map(({ labelKey, count }) => (
            <div key={labelKey} className="contents">
              <dt className="text-(--color-text-secondary)">{t(labelKey)}</dt>
              <dd className="tabular-nums">{count}</dd>
            </div>
          ))}
        </dl>
      )}
      {open + held > 0 && (
        <p className="mt-2 ps-5 text-(--color-text-secondary) tabular-nums">
          {t('ai.assistant.story.fromEarlier', { promises: open, claims: held })}
        </p>
      )}
      <div className="mt-2 ps-5 empty:hidden">
        <ToolWarnings item={item} />
      </div>
    </ToolDisclosure>
  )
}

/** How far the draft of a settlement is. What it says is read on the card that submits it. */
export function SettlementDraftRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const { undecided } = parsedRecord(item.resultPreview)
  // The number of undecided points is shown only when it is above 0, so a draft with everything
  // decided has nothing after its label.
  if (hasFailed(item)) return <GenericToolRenderer item={item} />
  return (
    <ToolDisclosure
      item={item}
      label={t('ai.assistant.story.draft')}
      trailing={
        typeof undecided === 'number' &&
        undecided > 0 && (
          <span className="shrink-0">{t('ai.assistant.story.undecided', { count: undecided })}</span>
        )
      }
    />
  )
}
