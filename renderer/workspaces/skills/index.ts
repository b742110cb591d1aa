// Skills: what authors write down once for the assistant, and which novels follow it.
export { NovelSkills } from './in-novel/novel-skills.tsx'
export { SkillsWorkspace } from './skills-workspace.tsx'
