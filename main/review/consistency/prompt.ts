import {
  CONSISTENCY_REVIEW_SYSTEM_PROMPT,
  fillCopy,
  MANUSCRIPT_LANGUAGE_GUIDANCE,
  REVIEW_COPY as COPY,
  REVIEW_LANGUAGE_RULES,
} from '../../prompts/index.ts'
import type {
  ChapterPlanSnapshot,
  ConsistencyReviewCriteria,
  ConsistencyReviewInput,
  ReviewedCharacter,
} from './input.ts'

/** What a model reads for one review. */
export const reviewMessages = (input: ConsistencyReviewInput) => [
  { role: 'system' as const, content: CONSISTENCY_REVIEW_SYSTEM_PROMPT },
  { role: 'user' as const, content: buildConsistencyReviewPrompt(input) },
]

const chapterLabel = (order: number | null): string =>
  order ? fillCopy(COPY.chapter, { order }) : COPY.always

function buildConsistencyReviewPrompt({
  language,
  chapterTitle,
  chapterText,
  criteria,
  plan,
}: ConsistencyReviewInput): string {
  return [
    `Manuscript language: ${language}. ${MANUSCRIPT_LANGUAGE_GUIDANCE[language]}\n${REVIEW_LANGUAGE_RULES}`,
    COPY.criteria,
    ...renderCriteria(criteria),
    ...(plan ? [renderPlan(plan)] : []),
    `${COPY.chapterHeading}${chapterTitle}`,
    chapterText,
    `---\n${plan ? COPY.closingWithPlan : COPY.closing}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}

const section = (heading: string, lines: readonly string[], none: string): string =>
  `${heading}\n${lines.length ? lines.join('\n') : none}`

const renderCriteria = (criteria: ConsistencyReviewCriteria): string[] => [
  section(COPY.characters, criteria.presentCharacters.map(renderCharacter), COPY.noCharacters),
  section(
    COPY.plotlines,
    criteria.activePlotlines.map(({ name, currentState, effectCount }) =>
      fillCopy(COPY.plotline, { name, state: currentState ?? COPY.noState, count: effectCount }),
    ),
    COPY.noPlotlines,
  ),
  section(
    COPY.payoffs,
    criteria.duePayoffs.map(({ name, description, chapterOrder }) =>
      fillCopy(COPY.payoff, { planted: chapterLabel(chapterOrder), name, description }),
    ),
    COPY.noPayoffs,
  ),
  section(
    COPY.timeAnchor,
    criteria.timeAnchor
      ? [`【${chapterLabel(criteria.timeAnchor.chapterOrder)}】${criteria.timeAnchor.text}`]
      : [],
    COPY.noTimeAnchor,
  ),
  section(
    COPY.exceptions,
    criteria.exceptions.map(({ type, note, chapterOrder }) =>
      fillCopy(COPY.exception, { type, chapter: chapterLabel(chapterOrder), note }),
    ),
    COPY.noExceptions,
  ),
]

function renderCharacter(character: ReviewedCharacter): string {
  const { name, state, knows, taboos, voiceStyle } = character
  const states = state.map(
    ({ facet, value, chapterOrder }) => `【${chapterLabel(chapterOrder)}】${facet}=${value}`,
  )
  const known = knows?.knowledge.map(
    ({ text, stance, chapterOrder }) =>
      `【${COPY.stances[stance] ?? stance}·${chapterLabel(chapterOrder)}】${text}`,
  )
  return [
    `- ${name}`,
    `${COPY.state}${states.join('；') || COPY.noState}`,
    ...(known ? [`${COPY.knowledge}${known.join('；') || COPY.noKnowledge}`] : []),
    ...(taboos ? [`${COPY.taboos}${taboos}`] : []),
    ...(voiceStyle ? [`${COPY.voiceStyle}${voiceStyle}`] : []),
    ...(knows?.criticalUnknowns.length ? [`${COPY.unknowns}${knows.criticalUnknowns.join('；')}`] : []),
  ].join('\n')
}

/** Empty for a plan that says nothing. */
function renderPlan({ chapterPlan, masterArc }: ChapterPlanSnapshot): string {
  const line = (label: string, text = '') => (text ? [`${label}${text}`] : [])
  const list = (label: string, items: readonly string[] = []) => (items.length ? [label, ...items] : [])
  const pairs = masterArc?.setupPayoffs.map(({ setup, payoff }) => `${setup} → ${payoff}`)
  const lines = [
    ...line(COPY.goal, chapterPlan?.goal),
    ...line(COPY.coreConflict, chapterPlan?.coreConflict),
    ...list(
      COPY.beats,
      chapterPlan?.beats.map((beat, index) => `${index + 1}. ${beat}`),
    ),
    ...list(
      COPY.forbiddenReveals,
      chapterPlan?.forbiddenReveals.map((reveal) => `- ${reveal}`),
    ),
    ...line(COPY.terminalGoal, masterArc?.terminalGoal),
    ...line(COPY.escalation, masterArc?.escalation),
    ...line(COPY.setupPayoffs, pairs?.join('；')),
  ]
  return lines.length ? `${COPY.plan}\n${lines.join('\n')}` : ''
}
