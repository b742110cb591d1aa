/** News that a tool sends to the pages while it runs. Nothing depends on them: a page that missed one reads anew. */
export interface CustomEvents {
  /** The chapter's page marks what was written. */
  'chapter-content-written': { chapterId: string }
  /** The shelf and the pane go to the novel that the conversation has made. */
  'project-created': { projectId: string }
  /** The card of the call shows how each page stands. */
  'web-fetch-progress': { instanceId: string; rows: WebFetchRow[] }
}

export const FETCH_STAGES = [
  'queued',
  'fetching',
  'retrying',
  'browser',
  'success',
  'error',
  'cancelled',
] as const
export type FetchStage = (typeof FETCH_STAGES)[number]

export interface WebFetchRow {
  url: string
  stage: FetchStage
}

export type CustomEventName = keyof CustomEvents
