// Templates: designs of novels that serve for more than one book. Pages and main process read, fill in and judge them by
// the same functions, so what an author sees beforehand is what they get.
export { fillDefaults, resolveTemplate } from './resolve.ts'
export type { ResolvedStructure, ResolvedTemplate, TemplateSelections, TemplateValues } from './resolve.ts'
export { validateTemplateScaffold } from './checks.ts'
export { switchChoice } from './choices.ts'
export * from './content.ts'
export * from './faults.ts'
export * from './language.ts'
export { listNovelFaults } from './novel-checks.ts'
export * from './products.ts'
export * from './records.ts'
export * from './requests.ts'
export * from './schema.ts'
