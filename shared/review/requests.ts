import type { ChapterFindingSummary, ConsistencyFinding, FindingStatus } from './findings.ts'
import type { BeatAnnotationOutcome, ChapterReport, ChapterReviewState } from './report.ts'

/** The main process reads the chapter as its author sees it, so no page sends its text. */
export interface ReviewRequests {
  /** The open ones, heaviest first. */
  consistencyListFindings: { input: { chapterId: string }; result: ConsistencyFinding[] }
  consistencyListProjectFindingSummaries: { input: { projectId: string }; result: ChapterFindingSummary[] }
  /** "open" takes a decision back. */
  consistencyUpdateFindingStatus: {
    input: { findingId: string; status: FindingStatus }
    result: ConsistencyFinding
  }
  reviewGetChapterReviewStatus: { input: { chapterId: string }; result: ChapterReviewState }
  reviewGetChapterReport: { input: { chapterId: string }; result: ChapterReport }
  reviewAnnotateChapterBeats: { input: { chapterId: string }; result: BeatAnnotationOutcome }
}
