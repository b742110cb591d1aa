/*
 * Checks the timeline requests with zod and passes them on to the constraint and era functions.
 * Lists are answered inside `read`, changes inside `writeTransaction`, so that the checks and
 * statements behind one change share a transaction. The database is asked for when a request
 * arrives, not at registration.
 */
import { z } from 'zod'
import type { TimelineRequests } from '../../../shared/story/index.ts'
import { answer } from '../../ipc/index.ts'
import type { DatabaseAccessor } from '../../runtime/index.ts'
import { listStoryEras, setStoryEras } from './eras.ts'
import { createOrderConstraint, deleteOrderConstraint, listOrderConstraints } from './order-constraints.ts'

const id = z.string().max(200)
const projectInput = z.object({ projectId: id })

/**
 * `satisfies` has the compiler compare the schema with the request type while the schema keeps its
 * own inferred type. The length limits apply to the text as sent, before the called functions trim
 * it.
 */
const constraintInput = z.object({
  projectId: id,
  beforeEventAssetId: id,
  afterEventAssetId: id,
  note: z.string().max(10_000).nullish(),
}) satisfies z.ZodType<TimelineRequests['timelineCreateOrderConstraint']['input']>

/**
 * An era may come without an id, as a new one does; `setStoryEras` then gives it one.
 */
const erasInput = z.object({
  projectId: id,
  eras: z.array(z.object({ id: id.nullish(), name: z.string().max(500) })).max(1000),
}) satisfies z.ZodType<TimelineRequests['timelineSetEras']['input']>

export function registerTimelineHandlers(getDatabase: DatabaseAccessor): void {
  answer('timelineListOrderConstraints', projectInput, ({ projectId }) =>
    getDatabase().read((connection) => listOrderConstraints(connection, projectId)),
  )
  answer('timelineCreateOrderConstraint', constraintInput, (constraint) =>
    getDatabase().writeTransaction((connection) => createOrderConstraint(connection, constraint)),
  )
  answer('timelineDeleteOrderConstraint', z.object({ id }), ({ id: constraintId }) =>
    getDatabase().writeTransaction((connection) => deleteOrderConstraint(connection, constraintId)),
  )
  answer('timelineListEras', projectInput, ({ projectId }) =>
    getDatabase().read((connection) => listStoryEras(connection, projectId)),
  )
  answer('timelineSetEras', erasInput, ({ projectId, eras }) =>
    getDatabase().writeTransaction((connection) => setStoryEras(connection, projectId, eras)),
  )
}
