export interface RendererReadyAnswer {
  /** A save request that waits for this page, when an account switch is under way. */
  requestId: string | null
  userId: string | null
  generation: number
}

export interface AccountRequests {
  authAccountRendererReady: { input: void; result: RendererReadyAnswer }
  authAccountEditorsSaved: { input: { requestId: string; saved: boolean }; result: { ok: true } }
}
