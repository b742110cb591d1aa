// Books that authors bring to be taken apart, and the reports on how they work: as they are written, stored and read.
export * from './analysis.ts'
export { researchBookIdentity } from './book-identity.ts'
export * from './books.ts'
export * from './chapter-numbers.ts'
export {
  type LegacyResearchReport,
  legacyResearchReportSchema,
  legacyResearchReportText,
} from './legacy-report.ts'
export * from './library.ts'
export * from './notices.ts'
export * from './quotations.ts'
export * from './rankings.ts'
export * from './reading-scope.ts'
export * from './report-requests.ts'
export * from './report-text.ts'
export * from './report-title.ts'
export * from './sections.ts'
export * from './snapshot.ts'
export * from './statistics.ts'
export * from './terms.ts'
