// What models send to tools, made usable or refused in words that a model understands.
export {
  checkToolInput,
  type CheckedToolInput,
  type ToolInputIssue,
  toolInputIssues,
  toolInputSchema,
} from './check.ts'
export { type JsonSchema, normalizeToolInput } from './normalize.ts'
export * from './repair.ts'
