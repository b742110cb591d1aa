import type { ToolFactories } from '../../tools/index.ts'
import { listResearch, readResearchReport } from './library.ts'
import { readResearchSource } from './read-source.ts'
import { writeDeconstructionReport } from './write-report.ts'

export const researchTools: ToolFactories = {
  list_research: listResearch,
  read_research_source: readResearchSource,
  read_research_report: readResearchReport,
  write_deconstruction_report: writeDeconstructionReport,
}
