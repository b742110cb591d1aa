/*
 * Registers the plan tool's factory under the name models call.
 */
import type { ToolFactories } from '../catalogue/tool.ts'
import { prepareTemplatePlan } from './prepare-template-plan.ts'

export const templateTools: ToolFactories = { prepare_template_plan: prepareTemplatePlan }
