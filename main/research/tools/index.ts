/*
 * Gathers the factories of the research tools into one map, which covers finding and reading
 * material, writing a report and managing templates.
 */
import type { ToolFactories } from '../../tools/index.ts'
import { authorizeResearchTemplate } from '../templates/authorize-template.ts'
import { manageTemplateComponents } from '../templates/manage-components.ts'
import { manageTemplate } from '../templates/manage-template.ts'
import { listResearch, readResearchReport } from './library.ts'
import { readResearchSource } from './read-source.ts'
import { listTemplatesTool, readTemplate } from './templates.ts'
import { writeDeconstructionReport } from './write-report.ts'

/**
 * The keys are names that a model sees: the description of list_research, for one, sends it on to
 * read_research_report, so renaming a key means changing such texts too.
 */
export const researchTools: ToolFactories = {
  list_templates: listTemplatesTool,
  list_research: listResearch,
  read_research_source: readResearchSource,
  read_research_report: readResearchReport,
  read_template: readTemplate,
  write_deconstruction_report: writeDeconstructionReport,
  authorize_research_template: authorizeResearchTemplate,
  manage_template: manageTemplate,
  manage_template_components: manageTemplateComponents,
}
