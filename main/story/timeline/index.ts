// The order of the story's events in its own time: which comes before which, and in which era.
export { listStoryEras, parseEras, setStoryEras } from './eras.ts'
export { registerTimelineHandlers } from './handlers.ts'
export { createOrderConstraint, deleteOrderConstraint, listOrderConstraints } from './order-constraints.ts'
export { findOrderCycle } from './order-cycle.ts'
