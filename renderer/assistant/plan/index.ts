// The plan by which a conversation writes its next chapters.
export { findPlannedWrite, planProgress } from './planned-write.ts'
export { useActivePlan } from './use-active-plan.ts'
