/*
 * Lists story facts in two columns, the kind of record on the left and its text with the changes
 * marked on the right. Neighbouring facts with the same label share one heading. The order of the
 * facts is taken as given, so grouping depends on the caller passing related facts next to each
 * other.
 */
import type { StoryFactChange } from '../../../../shared/assistant/index.ts'
import { type MessageKey, ProseParagraph, useProseRows, useTranslation } from '../../../shell/index.ts'

type Section = StoryFactChange['section']

/** How each kind of record is called beside what it says, and the colour in which the story world shows it. */
const SECTIONS: Record<Section, readonly [label: MessageKey, color: string]> = {
  events: ['ai.assistant.storyRecord.happened', 'var(--cat-event)'],
  states: ['ai.assistant.storyRecord.state', 'var(--cat-item)'],
  knowledge: ['ai.assistant.storyRecord.learned', 'var(--cat-character)'],
  awareness: ['ai.assistant.storyRecord.learned', 'var(--cat-character)'],
  plotlines: ['ai.assistant.storyRecord.plotline', 'var(--cat-foreshadow)'],
  appearing: ['ai.assistant.storyRecord.appearing', 'var(--cat-character)'],
}

/** What a chapter adds to the story record and changes in it, fact by fact. */
export function StoryChanges({ facts, lang }: { facts: readonly StoryFactChange[]; lang?: string }) {
  const { t } = useTranslation()
  return (
    <dl
      // It scrolls with the arrow keys.
      tabIndex={0}
      className="grid max-h-[min(48vh,420px)] grid-cols-[auto_minmax(0,1fr)] gap-x-4 gap-y-1 overflow-y-auto text-(length:--text-supporting-size) leading-5"
    >
      {facts.map((fact, index) => {
        const [label, color] = SECTIONS[fact.section]
        // Compares labels, not sections: a knowledge fact followed by an awareness fact gets one
        // heading, since both are called "learned". The sequence events, events, states gives
        // headings at the first and third fact; a further event after that would repeat the first
        // heading.
        const isFirst = index === 0 || SECTIONS[facts[index - 1]!.section][0] !== label
        return (
          <div key={index} className="contents">
            <dt className="flex h-5 items-center gap-1.5 text-(--color-text-secondary)">
              {isFirst && (
                <>
                  <span
                    aria-hidden="true"
                    className="size-1.5 shrink-0 rounded-full"
                    style={{ background: color }}
                  />
                  {t(label)}
                </>
              )}
            </dt>
            <dd className="min-w-0">
              <Fact fact={fact} lang={lang} />
              {fact.authored && (
                <p className="text-(--color-text-secondary)">
                  {t(`ai.assistant.storyRecord.${fact.authored}`)}
                </p>
              )}
            </dd>
          </div>
        )
      })}
    </dl>
  )
}

/**
 * A component of its own because it calls a hook for each fact, which a loop in the parent must
 * not do when the number of facts can change.
 */
function Fact({ fact: { before = '', after = '' }, lang }: { fact: StoryFactChange; lang?: string }) {
  // A missing side counts as empty text. With no earlier text the rows are marked as a first
  // writing, and while there are no rows the block stays empty.
  return (
    <div lang={lang} className="[&_del]:decoration-1 [&_ins]:font-medium [&_ins]:no-underline">
      {useProseRows(before, after)?.map((row) => (
        <ProseParagraph key={row.id} row={row} isFirstWrite={before === ''} />
      ))}
    </div>
  )
}
