/*
 * Runs the lint engine on a request and turns a throw into an answer of the same kind, so that
 * whoever asked still gets one with its own request id.
 */
import type { runLintRequest } from '../../../shared/lint/engine/index.ts'
import type { LintConfig, LintRequest, LintResponse } from '../../../shared/lint/index.ts'

/** What the engine answers. A paragraph on which it fails has no hints, and costs the others none of theirs. */
export function answerLintRequest(
  run: typeof runLintRequest,
  request: LintRequest,
  config: LintConfig,
): LintResponse {
  try {
    return run(request, config)
  } catch (error) {
    console.error('[lint] Prose could not be checked:', error)
    const { requestId, identity } = request
    if (request.kind === 'chapter') return { requestId, identity, kind: 'chapter', violations: [] }
    const { paragraphs } = request
    // A failing batch is asked again one paragraph at a time: three paragraphs take four runs. A
    // single one that fails ends the recursion with no violations.
    const results =
      paragraphs.length === 1
        ? [{ key: paragraphs[0]!.key, violations: [] }]
        : paragraphs.flatMap((paragraph) => {
            const answer = answerLintRequest(run, { ...request, paragraphs: [paragraph] }, config)
            return answer.kind === 'paragraphs' ? answer.results : []
          })
    return { requestId, identity, kind: 'paragraphs', results }
  }
}
