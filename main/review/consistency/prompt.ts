/*
 * Turns the gathered input of one consistency review into the two chat messages a model gets. The
 * wording comes from the copy for the manuscript's language, while the functions here settle the
 * order, what is left out and what stands in for an empty list. Control runs from reviewMessages
 * into the prompt builder, which sets the criteria first, then a plan if there is one, then the
 * chapter's title and text, and the closing instruction last. The renderers only build strings
 * from what they are handed and query no database.
 */
import {
  fillCopy,
  MANUSCRIPT_LANGUAGE_GUIDANCE,
  REVIEW_LANGUAGE_RULES,
  reviewCopyFor,
} from '../../prompts/index.ts'
import type {
  ChapterPlanSnapshot,
  ConsistencyReviewCriteria,
  ConsistencyReviewInput,
  ReviewedCharacter,
  ReviewedThing,
} from './input.ts'

/** What a model reads for one review. */
export const reviewMessages = (input: ConsistencyReviewInput) => [
  { role: 'system' as const, content: reviewCopyFor(input.language).system },
  { role: 'user' as const, content: buildConsistencyReviewPrompt(input) },
]

type Copy = ReturnType<typeof reviewCopyFor>

/**
 * Null and 0 both take the wording for what has always been so; an order of 3 is filled into the
 * chapter wording.
 */
const chapterLabel = (copy: Copy, order: number | null): string =>
  order ? fillCopy(copy.chapter, { order }) : copy.always

function buildConsistencyReviewPrompt({
  language,
  chapterTitle,
  chapterText,
  criteria,
  plan,
}: ConsistencyReviewInput): string {
  const copy = reviewCopyFor(language)
  // Empty blocks are filtered out before the join, so a plan that renders to an empty string
  // leaves no gap between its neighbours. An empty chapter text drops out the same way.
  return [
    `Manuscript language: ${language}. ${MANUSCRIPT_LANGUAGE_GUIDANCE[language]}\n${REVIEW_LANGUAGE_RULES}`,
    copy.criteria,
    ...renderCriteria(copy, criteria),
    ...(plan ? [renderPlan(copy, plan)] : []),
    `${copy.chapterHeading}${chapterTitle}`,
    chapterText,
    `---\n${plan ? copy.closingWithPlan : copy.closing}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}

/**
 * With no lines, the text in none follows the heading, so the model is told that there is nothing
 * instead of meeting a bare heading.
 */
const section = (heading: string, lines: readonly string[], none: string): string =>
  `${heading}\n${lines.length ? lines.join('\n') : none}`

/**
 * Things are the one section left out when empty, so the empty substitute passed for them is never
 * printed. The others keep their heading and state in words that they have no entries.
 */
const renderCriteria = (copy: Copy, criteria: ConsistencyReviewCriteria): string[] => [
  section(
    copy.characters,
    criteria.presentCharacters.map((character) => renderCharacter(copy, character)),
    copy.noCharacters,
  ),
  ...(criteria.things.length
    ? [
        section(
          copy.things,
          criteria.things.map((thing) => `- ${thing.name}: ${renderStates(copy, thing)}`),
          '',
        ),
      ]
    : []),
  section(
    copy.events,
    criteria.events.map(({ text, chapterOrder }) =>
      fillCopy(copy.event, { chapter: chapterLabel(copy, chapterOrder), text }),
    ),
    copy.noEvents,
  ),
  section(
    copy.plotlines,
    criteria.activePlotlines.map(({ name, currentState, effectCount }) =>
      fillCopy(copy.plotline, { name, state: currentState ?? copy.noState, count: effectCount }),
    ),
    copy.noPlotlines,
  ),
  section(
    copy.payoffs,
    criteria.duePayoffs.map(({ name, description, chapterOrder }) =>
      fillCopy(copy.payoff, { planted: chapterLabel(copy, chapterOrder), name, description }),
    ),
    copy.noPayoffs,
  ),
  section(
    copy.timeAnchor,
    criteria.timeAnchor
      ? [
          fillCopy(copy.ending, {
            chapter: chapterLabel(copy, criteria.timeAnchor.chapterOrder),
            text: criteria.timeAnchor.text,
          }),
        ]
      : [],
    copy.noTimeAnchor,
  ),
  section(
    copy.exceptions,
    criteria.exceptions.map(({ type, note, chapterOrder }) =>
      fillCopy(copy.exception, { type, chapter: chapterLabel(copy, chapterOrder), note }),
    ),
    copy.noExceptions,
  ),
]

/**
 * Gives an empty string when there are neither current nor ended states; renderCharacter relies on
 * that to fall back to copy.noState.
 */
function renderStates(copy: Copy, { state, endedState }: ReviewedThing): string {
  const told = (entry: string) => (one: ReviewedThing['state'][number]) =>
    fillCopy(entry, {
      facet: one.facet,
      value: one.value,
      chapter: chapterLabel(copy, one.chapterOrder),
    })
  return [...state.map(told(copy.stateEntry)), ...endedState.map(told(copy.endedState))].join(copy.separator)
}

function renderCharacter(copy: Copy, character: ReviewedCharacter): string {
  const { name, knows, taboos, voiceStyle } = character
  // Stays undefined when knows is missing, and the knowledge line is then left out; an empty list
  // prints copy.noKnowledge instead. A stance that the copy has no wording for appears as its raw
  // value.
  const known = knows?.knowledge.map(({ text, stance, chapterOrder }) =>
    fillCopy(copy.knowledgeEntry, {
      stance: copy.stances[stance] ?? stance,
      chapter: chapterLabel(copy, chapterOrder),
      text,
    }),
  )
  const joined = (entries: readonly string[]) => entries.join(copy.separator)
  return [
    `- ${name}`,
    `${copy.state}${renderStates(copy, character) || copy.noState}`,
    ...(known ? [`${copy.knowledge}${joined(known) || copy.noKnowledge}`] : []),
    ...(taboos ? [`${copy.taboos}${taboos}`] : []),
    ...(voiceStyle ? [`${copy.voiceStyle}${voiceStyle}`] : []),
    ...(knows?.criticalUnknowns.length ? [`${copy.unknowns}${joined(knows.criticalUnknowns)}`] : []),
  ].join('\n')
}

/** Empty for a plan that says nothing. */
function renderPlan(copy: Copy, { chapterPlan, masterArc }: ChapterPlanSnapshot): string {
  // Both helpers return an array to be spread, so a missing or empty value adds neither its label
  // nor a blank line.
  const line = (label: string, text = '') => (text ? [`${label}${text}`] : [])
  const list = (label: string, items: readonly string[] = []) => (items.length ? [label, ...items] : [])
  // Undefined without an arc, and an empty string once joined if the arc has no pairs; line drops
  // both.
  const pairs = masterArc?.setupPayoffs.map(({ setup, payoff }) => `${setup} → ${payoff}`)
  const lines = [
    ...line(copy.goal, chapterPlan?.goal),
    ...line(copy.coreConflict, chapterPlan?.coreConflict),
    ...list(
      copy.beats,
      chapterPlan?.beats.map((beat, index) => `${index + 1}. ${beat}`),
    ),
    ...list(
      copy.forbiddenReveals,
      chapterPlan?.forbiddenReveals.map((reveal) => `- ${reveal}`),
    ),
    ...line(copy.terminalGoal, masterArc?.terminalGoal),
    ...line(copy.escalation, masterArc?.escalation),
    ...line(copy.setupPayoffs, pairs?.join(copy.separator)),
  ]
  return lines.length ? `${copy.plan}\n${lines.join('\n')}` : ''
}
