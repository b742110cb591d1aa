/*
 * Turns ledger records and their changes into lines of text in a given language. A settlement is
 * walked section by section; each change becomes a fact with its wording before and after, and the
 * two joined texts are built from those facts at the end. A chapter that is only to be shown takes
 * the same path, dressed up as a settlement that creates everything. Warnings are worded
 * separately, from the same set of texts.
 */
import type { StoryFactChange } from '../../../../shared/assistant/index.ts'
import type { Language } from '../../../../shared/text/index.ts'
import type {
  ChapterSettlement,
  ChapterStory,
  RecordChange,
  SettlementWarning,
} from '../../../story/index.ts'
import { fillCopy, TEXTS } from '../../../texts/index.ts'

// A settlement in the author's words: what they decide on, and what they can read afterwards.

const byRole = (one: { role: string }, other: { role: string }) =>
  Number(one.role === 'aware') - Number(other.role === 'aware')

export interface SettlementLines {
  /**
   * Lines of the two sides don't pair up by position: a created record has a line only in the text
   * after, a retracted one only in the text before.
   */
  before: string
  after: string
  /** The same, record by record. */
  facts: StoryFactChange[]
  /** How many records stay as they are. */
  kept: number
}

/** One line for each record that a chapter has. */
export function storyLines(
  chapter: ChapterStory,
  promiseText: (promiseId: string) => string,
  language: Language,
): string {
  // As a creation, a record has no earlier wording, so its line always counts as a change and gets
  // into the text after.
  const told = <Fields>(records: readonly Fields[]) =>
    records.map((after) => ({ disposition: 'create', after }) as const)
  const { events, states, knowledge, awareness, plotlines, appearingAssets } = chapter
  const settlement = {
    events: told(events),
    states: told(states),
    knowledge: told(knowledge),
    awareness: told(awareness),
    plotlines: told(plotlines),
    appearing: appearingAssets.map(({ assetRef: id, assetName: name }) => ({ id, name })),
  }
  // The earlier list of appearances is emptied because the comparison would otherwise find it
  // equal to the new one and leave the line out. With nobody appearing, both sides are equal and
  // there is no such line.
  const untold = { ...chapter, appearingAssets: [], removedByAuthor: [] }
  return settlementLines(settlement, untold, promiseText, language).after
}

/** One line for each record that changes, as it was and as it will be. */
export function settlementLines(
  settlement: Omit<ChapterSettlement, 'unknownAppearing' | 'reusedClaims' | 'needsAuthor'>,
  chapter: ChapterStory,
  promiseText: (promiseId: string) => string,
  language: Language,
): SettlementLines {
  const words = TEXTS[language].settlement
  const { colon, comma } = words
  const facts: StoryFactChange[] = []
  // Counts the kept records of all sections that go through tell; appearances are compared as one
  // list and don't add to it.
  let kept = 0
  // Section and key are joined as JSON so that their parts can't run together: ["a","bc"] and
  // ["ab","c"] stay different, where plain joining would make both "abc".
  const removedByAuthor = new Set(
    chapter.removedByAuthor.map(({ section, key }) => JSON.stringify([section, ...key])),
  )
  const tell = <Fields extends object>(
    section: StoryFactChange['section'],
    changes: readonly RecordChange<Fields>[],
    keyOf: (record: Fields) => string[],
    lineOf: (record: Fields) => string,
  ) => {
    for (const change of changes) {
      if (change.disposition === 'keep') {
        kept++
        continue
      }
      // A creation has nothing before and a retraction nothing after. The missing side stays
      // undefined, which textOf later takes as a sign to leave the line out.
      const record = change.disposition === 'create' ? undefined : change.before
      const next = change.disposition === 'retract' ? undefined : change.after
      const was = record && lineOf(record)
      const becomes = next && lineOf(next)
      // A revision that touches only fields which the line doesn't show reads the same on both
      // sides. It gives no fact, and it isn't counted as kept either.
      if (was === becomes) continue
      // Applies to creations only: the record is new to the ledger, but its key is among those the
      // author had removed.
      const wasRemoved = next && !record && removedByAuthor.has(JSON.stringify([section, ...keyOf(next)]))
      // Marks where a settlement goes against the author's own hand: "corrected" if it revises or
      // retracts a record they changed, "removed" if it brings back one they took out.
      const authored = record?.changedByAuthor ? 'corrected' : wasRemoved ? 'removed' : undefined
      facts.push({ section, before: was, after: becomes, authored })
    }
  }
  // Parts that are null, empty or false drop out together with their separator.
  const sentence = (...parts: (string | null | false | undefined)[]) => parts.filter(Boolean).join(' · ')
  // Links with the role "aware" are sorted to the end, and a Map keeps the last value set for a
  // key. Somebody who both took part and is aware is thus named once, with the suffix for knowing.
  // Sorting makes a new array, so the record's own links keep their order.
  tell(
    'events',
    settlement.events,
    ({ name }) => [name],
    ({ name, summary, canonicalDetail, storyTimeText, links }) =>
      sentence(
        name,
        summary,
        canonicalDetail,
        storyTimeText,
        // Who took part and knows of it is one person.
        [...new Map(links.toSorted(byRole).map((link) => [link.assetId, link])).values()]
          .map(({ assetName, role }) => assetName + (role === 'aware' ? words.knew : ''))
          .join(comma),
      ),
  )
  tell(
    'states',
    settlement.states,
    ({ assetRef, facet }) => [assetRef, facet],
    ({ assetName, facet, value }) => `${assetName} · ${facet}${colon}${value ?? words.noLonger}`,
  )
  tell(
    'knowledge',
    settlement.knowledge,
    ({ characterRef, claimRef }) => [characterRef, claimRef],
    ({ characterName, stance, claimText }) => `${characterName} ${words[stance]}${colon}${claimText}`,
  )
  tell(
    'awareness',
    settlement.awareness,
    ({ characterRef, eventRef }) => [characterRef, eventRef],
    ({ characterName, awareness, eventName }) =>
      `${characterName} ${awareness === 'aware' ? words.learns : words.forgets}${colon}${eventName}`,
  )
  tell(
    'plotlines',
    settlement.plotlines,
    ({ plotlineRef }) => [plotlineRef],
    (effect) =>
      sentence(
        `${effect.plotlineName}${colon}${effect.meaning}`,
        effect.newCurrentState,
        effect.lifecycleAction && words[effect.lifecycleAction],
        ...effect.opensPromises.map(
          ({ description, dueChapterOrder }) =>
            `${words.promise}${colon}${description}${dueChapterOrder === null ? '' : fillCopy(words.due, { chapter: dueChapterOrder })}`,
        ),
        ...effect.paysOffPromiseRefs.map((id) => `${words.pays}${colon}${promiseText(id)}`),
      ),
  )
  // A settlement without a list of appearances leaves them as they are and says nothing of them.
  // An empty list is different: it means that nobody appears, and is told as a change if somebody
  // did before.
  if (settlement.appearing) {
    // Names are sorted before they are joined, so the same assets in another order are no change.
    const listed = (names: string[]) => names.toSorted().join(comma) || words.nobody
    const was = listed(chapter.appearingAssets.map(({ assetName }) => assetName))
    const becomes = listed(settlement.appearing.map(({ name }) => name))
    if (was !== becomes)
      facts.push({
        section: 'appearing',
        before: chapter.appearingAssets.length ? was : undefined,
        after: becomes,
      })
  }
  // Alone in a line, a name doesn't say what it is.
  const labels: Partial<Record<StoryFactChange['section'], string>> = {
    events: words.event + colon,
    appearing: words.appearing + colon,
  }
  // One fact gives at most one entry per side. Only events and appearances get a label in front;
  // the lines of the other sections carry their own wording.
  const textOf = (side: 'before' | 'after') =>
    facts
      .flatMap(({ section, [side]: text }) => (text === undefined ? [] : (labels[section] ?? '') + text))
      .join('\n')
  return { before: textOf('before'), after: textOf('after'), facts, kept }
}

/** What the author should know of a settlement that has gone through. */
export function describeWarning(
  warning: SettlementWarning,
  language: Language,
): { kind: string; message: string } {
  const { warnings: words, comma } = TEXTS[language].settlement
  const { kind } = warning
  // There is no default branch, so under strict null checks the compiler reports a new kind of
  // warning that has no wording here.
  switch (kind) {
    case 'retracted_event_dependents': {
      const chapters = warning.chapters.map(({ orderIndex, records }) =>
        fillCopy(words.records, { chapter: orderIndex, count: records }),
      )
      return {
        kind,
        message: fillCopy(words.dependents, { name: warning.name, chapters: chapters.join(comma) }),
      }
    }
    case 'reused_claim':
      return {
        kind,
        message: fillCopy(words.reused, { requested: warning.requestedText, known: warning.claimText }),
      }
    case 'reopened_promise':
      return { kind, message: fillCopy(words.reopened, { promise: warning.description }) }
    case 'dangling_reference':
      return { kind, message: fillCopy(words.dangling, { count: warning.count }) }
    case 'unknown_appearing_asset':
      return { kind, message: fillCopy(words.missing, { count: warning.ids.length }) }
  }
}
