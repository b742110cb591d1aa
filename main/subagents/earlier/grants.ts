import { isRecord, parsedJson } from '../../../shared/json.ts'
import type { Grant } from '../grant.ts'

/**
 * Earlier versions wrote down which tools a helper had, and knew its plans by other digests. Such a grant holds no longer:
 * what the helper has said and done can be read, and its task needs another one.
 */
export function readGrant(json: string | null): Grant | null {
  const grant = json === null ? null : parsedJson(json)
  return isRecord(grant) && !('toolNames' in grant) ? (grant as unknown as Grant) : null
}
