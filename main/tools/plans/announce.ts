import type { ActivePlanSet } from '../../assistant/record/index.ts'
import { broadcastToAllWindows } from '../../ipc/index.ts'

/** Tells every window that a conversation has another plan, or has written a chapter of it. */
export function announcePlan(sessionId: string, plan: ActivePlanSet | null): void {
  broadcastToAllWindows('aiAssistantActivePlanChanged', { sessionId, batchId: plan?.batchId ?? null })
}
