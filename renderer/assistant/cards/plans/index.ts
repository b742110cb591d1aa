// Writing plans: which chapters the assistant means to write, and how.
export { plannedChangeOf, titleOfPlan } from './plan-title.ts'
export { PlanReadRenderer } from './plan-read.tsx'
export { PlanToolRenderer } from './plan-tool.tsx'
export { PlanView } from './plan-view.tsx'
export { toldPlan } from './told-plan.ts'
