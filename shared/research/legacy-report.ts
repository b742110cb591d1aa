// The first research reports were structured statements, not Markdown. They are still read: as text wherever a
// whole report is handed on, and part by part where an older draft is carried over.

import { z } from 'zod'
import { readingScopeText } from './reading-scope.ts'

/**
 * English first, Chinese second: `state` picks by that position. The keys have to cover each basis
 * that `statement` admits.
 */
const BASIS_LABELS = {
  observation: ['Observation', '观察'],
  inference: ['Inference', '推断'],
  transfer: ['Transferable method', '迁移方法'],
  original_example: ['Original example', '原创示范'],
} as const

const statement = z.object({
  basis: z.enum(['observation', 'inference', 'transfer', 'original_example']),
  text: z.string(),
})
/**
 * Bare fields, not a schema, so that they can be spread into several objects.
 */
const titled = { title: z.string() }
/**
 * The id may be missing where nothing refers to it. Mechanisms declare their own as required,
 * because stages name them by it.
 */
const identified = { id: z.string().optional(), ...titled }

/**
 * `visualKind` decides which fields are required, and any other value fails the parse. The
 * renderer narrows by the same field.
 */
const focusStudy = z.discriminatedUnion('visualKind', [
  z.object({
    ...identified,
    question: z.string(),
    visualKind: z.literal('prose'),
    findings: z.array(statement),
  }),
  z.object({
    ...identified,
    question: z.string(),
    visualKind: z.literal('causal_chain'),
    steps: z.array(z.object({ ...titled, explanation: statement })),
    conclusion: statement,
  }),
  z.object({
    ...identified,
    question: z.string(),
    visualKind: z.literal('comparison'),
    alternatives: z.array(z.object({ ...titled, analysis: statement })),
    conclusion: statement,
  }),
])

/** Every part may be missing, so that a part can be rendered alone. */
export const legacyResearchReportSchema = z.object({
  thesis: z.object({ judgment: statement, explanation: statement }).nullish(),
  scope: z
    .object({
      fullyReadChapters: z.number(),
      readChapters: z.number(),
      knownChapters: z.number(),
      charactersRead: z.number(),
      limitation: z.string(),
    })
    .nullish(),
  mechanisms: z
    .array(
      z.object({
        ...titled,
        id: z.string(),
        originalChoice: statement,
        causalChain: z.array(statement),
        readerEffect: statement,
        transferableMethod: statement,
        conditions: z.array(statement),
        pitfalls: z.array(statement),
        counterfactual: statement.nullish(),
        originalExample: statement.nullish(),
      }),
    )
    .nullish(),
  arcProgression: z
    .object({
      overview: statement,
      stages: z.array(
        z.object({
          ...identified,
          development: statement,
          effect: statement,
          mechanismIds: z.array(z.string()),
        }),
      ),
    })
    .nullish(),
  focusStudies: z.array(focusStudy).nullish(),
  takeaways: z.array(statement).nullish(),
  uncertainties: z.array(statement).nullish(),
})

export type LegacyResearchReport = z.infer<typeof legacyResearchReportSchema>

type Statement = z.infer<typeof statement>

/** The report as Markdown: English headings for en-US, Chinese ones for every other language. */
export function legacyResearchReportText(report: LegacyResearchReport, language: string): string {
  // An exact comparison: "en-GB" gets Chinese headings, too.
  const isEnglish = language === 'en-US'
  const say = (english: string, chinese: string) => (isEnglish ? english : chinese)
  const state = ({ basis, text }: Statement) => `[${BASIS_LABELS[basis][isEnglish ? 0 : 1]}] ${text}`
  // Without statements there is no heading either, so callers can pass empty lists unchecked.
  const group = (heading: string, statements: readonly Statement[]) =>
    statements.length ? [`### ${heading}`, ...statements.map(state)] : []

  const { thesis, scope, arcProgression } = report
  // Kept beyond its own loop, since the stages further down look up titles in it.
  const mechanisms = report.mechanisms ?? []
  const blocks: string[] = []
  if (thesis) {
    blocks.push(`## ${say('Thesis', '核心判断')}`, state(thesis.judgment), state(thesis.explanation))
  }
  if (scope) {
    blocks.push(
      `## ${say('Reading scope', '实际阅读范围')}`,
      readingScopeText(scope, isEnglish),
      scope.limitation,
    )
  }
  for (const mechanism of mechanisms) {
    // Single statements are wrapped in a list to share `group`; conditions and pitfalls may be
    // empty and then vanish.
    blocks.push(
      `## ${mechanism.title}`,
      state(mechanism.originalChoice),
      ...group(say('Causal chain', '作用链'), mechanism.causalChain),
      ...group(say('Reader effect', '读者效果'), [mechanism.readerEffect]),
      ...group(say('Transferable method', '迁移方法'), [mechanism.transferableMethod]),
      ...group(say('Conditions', '适用条件'), mechanism.conditions),
      ...group(say('Pitfalls', '可能失误'), mechanism.pitfalls),
    )
    if (mechanism.counterfactual) {
      blocks.push(...group(say('Alternative choice', '换一种安排'), [mechanism.counterfactual]))
    }
    // Has no heading of its own: the label in brackets sets it apart from the statement above.
    if (mechanism.originalExample) blocks.push(state(mechanism.originalExample))
  }
  if (arcProgression) {
    blocks.push(`## ${say('Story progression', '故事进程')}`, state(arcProgression.overview))
    for (const stage of arcProgression.stages) {
      blocks.push(`### ${stage.title}`, state(stage.development), state(stage.effect))
      if (stage.mechanismIds.length) {
        // An id without a mechanism is shown itself, as happens when a progression is rendered
        // alone. With only "debt" known, ["debt", "unknown"] gives "Debt, unknown".
        const titles = stage.mechanismIds.map(
          (id) => mechanisms.find((other) => other.id === id)?.title ?? id,
        )
        blocks.push(`${say('Mechanisms', '关联机制')}: ${titles.join(say(', ', '、'))}`)
      }
    }
  }
  for (const study of report.focusStudies ?? []) {
    blocks.push(`## ${study.title}`, study.question)
    if (study.visualKind === 'prose') {
      blocks.push(...study.findings.map(state))
      // Prose has no conclusion, so it must not reach the line after the branches, which the two
      // other kinds share.
      continue
    }
    if (study.visualKind === 'causal_chain') {
      for (const [index, step] of study.steps.entries()) {
        // Steps follow from one another and are numbered from 1: index 0 with the title "First"
        // gives "### 1. First". Alternatives have no order and get no number.
        blocks.push(`### ${index + 1}. ${step.title}`, state(step.explanation))
      }
    } else {
      for (const alternative of study.alternatives) {
        blocks.push(`### ${alternative.title}`, state(alternative.analysis))
      }
    }
    blocks.push(state(study.conclusion))
  }
  // These come last and under third-level headings, so a report that has nothing but takeaways
  // begins with "###".
  blocks.push(
    ...group(say('Takeaways', '可迁移收获'), report.takeaways ?? []),
    ...group(say('Uncertainties', '尚未确定'), report.uncertainties ?? []),
  )
  // Each block becomes a paragraph of its own. With no blocks the result is an empty string.
  return blocks.join('\n\n')
}
