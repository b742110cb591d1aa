import { analyzeChapterStats, analyzeParagraphs } from './analyze.ts'
import type { LintConfig, LintParagraphInput, LintParagraphResult, LintViolation } from './types.ts'

/** What an editor asks of the check. Whoever answers gives the first two fields back as they came. */
export type LintRequest = {
  requestId: string
  /** The hash of the configuration that counted when it was asked. */
  identity: string
} & ({ kind: 'paragraphs'; paragraphs: LintParagraphInput[] } | { kind: 'chapter'; text: string })

export type LintResponse = Pick<LintRequest, 'requestId' | 'identity'> &
  ({ kind: 'paragraphs'; results: LintParagraphResult[] } | { kind: 'chapter'; violations: LintViolation[] })

export function runLintRequest(request: LintRequest, config: LintConfig): LintResponse {
  const { requestId, identity } = request
  return request.kind === 'paragraphs'
    ? { requestId, identity, kind: 'paragraphs', results: analyzeParagraphs(request.paragraphs, config) }
    : { requestId, identity, kind: 'chapter', violations: analyzeChapterStats(request.text, config) }
}
