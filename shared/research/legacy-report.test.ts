/*
 * Checks the Markdown made of an older, structured report. One fixture with most kinds of parts is
 * rendered in English and compared block by block, which fixes the order as well as the words. A
 * second test renders single parts, for the choice of language and for an empty result.
 */
import { expect, it } from 'vitest'
import { type LegacyResearchReport, legacyResearchReportText } from './index.ts'

/**
 * Without `as const` the basis would widen to string, which the report's type doesn't accept.
 */
const said = (text: string) => ({ basis: 'observation' as const, text })

/**
 * The empty conditions and pitfalls must leave no heading behind, and the mechanism id "unknown"
 * belongs to no mechanism, so it has to appear as it is.
 */
const report: LegacyResearchReport = {
  scope: {
    fullyReadChapters: 2,
    readChapters: 3,
    knownChapters: 1200,
    charactersRead: 45000,
    limitation: 'Opening only.',
  },
  mechanisms: [
    {
      id: 'debt',
      title: 'Debt',
      originalChoice: said('He borrows.'),
      causalChain: [said('He owes.'), { basis: 'inference', text: 'He runs.' }],
      readerEffect: said('Dread.'),
      transferableMethod: { basis: 'transfer', text: 'Owe early.' },
      conditions: [],
      pitfalls: [],
      counterfactual: said('He earns.'),
      originalExample: { basis: 'original_example', text: 'A coin.' },
    },
  ],
  arcProgression: {
    overview: said('Down.'),
    stages: [
      {
        title: 'Fall',
        development: said('Loses.'),
        effect: said('Pity.'),
        mechanismIds: ['debt', 'unknown'],
      },
    ],
  },
  focusStudies: [
    { title: 'Voice', question: 'Who speaks?', visualKind: 'prose', findings: [said('He does.')] },
    {
      title: 'Chain',
      question: 'Why?',
      visualKind: 'causal_chain',
      steps: [{ title: 'First', explanation: said('So.') }],
      conclusion: said('Thus.'),
    },
  ],
  takeaways: [said('Begin in debt.')],
}

it('renders every part of a report in its order', () => {
  // Blocks are joined by a blank line, so splitting there gives one entry for each. This holds as
  // long as no text in the fixture has a blank line itself.
  expect(legacyResearchReportText(report, 'en-US').split('\n\n')).toEqual([
    '## Reading scope',
    '2 fully read / 3 read / 1200 known chapters; 45000 characters read.',
    'Opening only.',
    '## Debt',
    '[Observation] He borrows.',
    '### Causal chain',
    '[Observation] He owes.',
    '[Inference] He runs.',
    '### Reader effect',
    '[Observation] Dread.',
    '### Transferable method',
    '[Transferable method] Owe early.',
    '### Alternative choice',
    '[Observation] He earns.',
    '[Original example] A coin.',
    '## Story progression',
    '[Observation] Down.',
    '### Fall',
    '[Observation] Loses.',
    '[Observation] Pity.',
    'Mechanisms: Debt, unknown',
    '## Voice',
    'Who speaks?',
    '[Observation] He does.',
    '## Chain',
    'Why?',
    '### 1. First',
    '[Observation] So.',
    '[Observation] Thus.',
    '### Takeaways',
    '[Observation] Begin in debt.',
  ])
})

it('speaks Chinese for every language but English, and says nothing about nothing', () => {
  // The language is neither English nor Chinese. Only the label and the heading are translated;
  // the statement stays as it was written.
  expect(legacyResearchReportText({ takeaways: report.takeaways }, 'ja-JP')).toBe(
    '### 可迁移收获\n\n[观察] Begin in debt.',
  )
  expect(legacyResearchReportText({ takeaways: [] }, 'en-US')).toBe('')
})
