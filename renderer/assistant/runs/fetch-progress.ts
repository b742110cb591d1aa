import { create } from 'zustand'
import { FETCH_STAGES, type WebFetchRow } from '../../../shared/assistant/custom-events.ts'
import { isRecord } from '../../../shared/json.ts'

const MAX_INSTANCES = 128
const MAX_ROWS = 20
const MAX_URL_CHARS = 8192

/** How the pages stand that calls are reading now. It only lives as long as the window's page. */
export const useWebFetchProgress = create<{ entries: ReadonlyMap<string, readonly WebFetchRow[]> }>(() => ({
  entries: new Map(),
}))

/** Takes the place of what was known of the same call. A damaged message changes nothing. */
export function receiveWebFetchProgress(value: unknown): void {
  const { instanceId, rows } = isRecord(value) ? value : {}
  if (typeof instanceId !== 'string' || !Array.isArray(rows) || rows.length > MAX_ROWS || !rows.every(isRow))
    return
  const entries = new Map(useWebFetchProgress.getState().entries)
  entries.set(
    instanceId,
    rows.map(({ url, stage }) => ({ url, stage })),
  )
  const [oldest] = entries.keys()
  if (entries.size > MAX_INSTANCES && oldest !== undefined) entries.delete(oldest)
  useWebFetchProgress.setState({ entries })
}

const isRow = (value: unknown): value is WebFetchRow =>
  isRecord(value) &&
  typeof value.url === 'string' &&
  value.url.length <= MAX_URL_CHARS &&
  (FETCH_STAGES as readonly unknown[]).includes(value.stage)
