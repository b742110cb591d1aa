// What the assistant keeps in mind, and the words of the author that it rests on.

type MemoryEvidenceKind = 'user_message' | 'ask_answer' | 'project_asset'

export interface MemoryEvidenceRef {
  kind: MemoryEvidenceKind
  referenceId: string
  quote: string
  /** Of assets. */
  field?: 'name' | 'coreSetting'
  version?: string
}

export type MemoryProvenance =
  | {
      actor: 'author' | 'assistant'
      /** Whether the cited words still stand, have changed, or are gone. */
      state: 'available' | 'changed' | 'unavailable'
      evidence: MemoryEvidenceRef[]
    }
  | { actor: 'unknown'; state: 'unknown'; evidence: [] }

/** Holds for everything the author writes. */
export interface UserMemory {
  id: string
  content: string
  provenance: MemoryProvenance
  /** Milliseconds as decimal text, like `updatedAt`. */
  createdAt: string
  updatedAt: string
}

/** Holds for one novel, from one of its chapters on or from the beginning. */
export interface AgentMemory extends UserMemory {
  projectId: string
  source: string
  sourceChapterId: string | null
  visibleFromChapterId: string | null
}

export interface UserMemorySummary {
  count: number
  usedChars: number
}

export interface MemoryRequests {
  userMemoryList: { input: void; result: UserMemory[] }
  userMemorySummary: { input: void; result: UserMemorySummary }
  userMemoryCreate: { input: { content: string }; result: UserMemory }
  /** `before` is what the author knows to stand there; another text is not written over. */
  userMemoryUpdate: {
    input: { id: string; content?: string; before?: { content?: string } }
    result: UserMemory
  }
  userMemoryDelete: { input: { id: string }; result: { ok: true } }
  agentMemoryList: { input: { projectId: string }; result: AgentMemory[] }
  agentMemoryCreate: {
    input: {
      projectId: string
      content: string
      visibleFromChapterId?: string | null
      source?: string
      sourceChapterId?: string | null
    }
    result: AgentMemory
  }
  agentMemoryUpdate: {
    input: {
      id: string
      content?: string
      visibleFromChapterId?: string | null
      before?: { content?: string }
    }
    result: AgentMemory
  }
  agentMemoryDelete: { input: { id: string }; result: { ok: true } }
}
