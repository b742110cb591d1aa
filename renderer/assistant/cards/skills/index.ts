export { SkillsReadRenderer } from './skills-read.tsx'
