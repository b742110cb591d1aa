// The order of a story's events in its own time.

export interface StoryEra {
  id: string
  name: string
  order: number
}

/** One event happens before another. All of a novel's constraints together form no circle. */
export interface OrderConstraint {
  id: string
  projectId: string
  beforeEventAssetId: string
  afterEventAssetId: string
  note: string | null
  createdAt: number
  updatedAt: number
}

export interface CreateOrderConstraintInput {
  projectId: string
  beforeEventAssetId: string
  afterEventAssetId: string
  note?: string | null
}

export interface TimelineRequests {
  timelineListOrderConstraints: { input: { projectId: string }; result: OrderConstraint[] }
  timelineCreateOrderConstraint: { input: CreateOrderConstraintInput; result: OrderConstraint }
  timelineDeleteOrderConstraint: { input: { id: string }; result: { ok: true } }
  timelineListEras: { input: { projectId: string }; result: StoryEra[] }
  /** Takes the whole list in its new order; an era without an id is new. */
  timelineSetEras: {
    input: { projectId: string; eras: { id?: string | null; name: string }[] }
    result: StoryEra[]
  }
}
