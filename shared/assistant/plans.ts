/** What the assistant means to write next, with a name for everything that it refers to. */
export interface WritingPlan {
  masterArc: MasterArc | null
  selectedDirection: string
  chapters: PlannedChapter[]
}

/** Where the whole story is going. */
export interface MasterArc {
  terminalGoal: string
  escalation: string
  setupPayoffs: { setup: string; payoff: string }[]
  plotlines: string[]
}

export interface PlannedChapter {
  chapterId: string
  /** Null, like the title, once the chapter is deleted. */
  orderIndex: number | null
  title: string | null
  status: 'pending' | 'written'
  goal: string
  beats: string[]
  coreConflict: string
  emotionalShift: string
  forbiddenReveals: string[]
  risks: string[]
  requiredAssets: string[]
  advancesPlotlines: string[]
}

/** The plan by which a conversation writes. Another batch: other chapters, or in another order. */
export interface ActivePlan extends WritingPlan {
  sessionId: string
  batchId: string
  /** An earlier version was to write the chapters outside of the conversation. */
  handedToHostedBatch: boolean
}

/** What the author decides on. */
export interface PlanChange {
  action: 'replace' | 'patch' | 'clear'
  before: WritingPlan | null
  after: WritingPlan | null
}
