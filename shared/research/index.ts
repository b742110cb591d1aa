export {
  type LegacyResearchReport,
  legacyResearchReportSchema,
  legacyResearchReportText,
} from './legacy-report.ts'
