/** News that a tool sends to the pages while it runs. Nothing depends on them: a page that missed one reads anew. */
export interface CustomEvents {
  /** The chapter's page marks what was written. */
  'chapter-content-written': { chapterId: string }
  /** The shelf and the pane go to the novel that the conversation has made. */
  'project-created': { projectId: string }
  /** The card of the call counts the pages that were read. */
  'web-fetch-progress': { toolCallId: string; fetched: number; total: number }
}

export type CustomEventName = keyof CustomEvents
