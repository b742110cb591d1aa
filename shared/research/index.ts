export * from './books.ts'
export {
  type LegacyResearchReport,
  legacyResearchReportSchema,
  legacyResearchReportText,
} from './legacy-report.ts'
