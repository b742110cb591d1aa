/** What every request carries before its input. */
export interface IpcEnvelope {
  /** The account generation that the asking page was loaded for. */
  accountGeneration: number
}

export interface RendererReadyAnswer {
  /** A save request that waits for this page, when an account switch is under way. */
  requestId: string | null
  userId: string | null
  generation: number
  /** The last account switch failed: nothing is answered until the program has been started anew. */
  isLocked?: boolean
}

export interface AccountRequests {
  authAccountRendererReady: { input: void; result: RendererReadyAnswer }
  authAccountEditorsSaved: { input: { requestId: string; saved: boolean }; result: { ok: true } }
}
