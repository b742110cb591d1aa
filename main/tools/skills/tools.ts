/*
 * Maps each skill tool's name to the factory that builds it, in the catalogue's shape.
 */
import type { ToolFactories } from '../catalogue/tool.ts'
import { listSkills } from './list-skills.ts'
import { manageSkill } from './manage-skill.ts'
import { readSkill } from './read-skill.ts'

export const skillTools: ToolFactories = {
  read_skill: readSkill,
  list_skills: listSkills,
  manage_skill: manageSkill,
}
