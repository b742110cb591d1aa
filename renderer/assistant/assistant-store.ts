import { create } from 'zustand'
import type { AgentSettings, AiAgentTaskReference, AssistantScope } from '../../shared/assistant/index.ts'
import { accountStorage } from '../shell/index.ts'

interface ComposerPrefill {
  text: string
  references: AiAgentTaskReference[]
  /**
   * `empty-only` never mixes with what the author has written; `replace` takes the place of its text and leaves what the
   * message points at.
   */
  mode: 'empty-only' | 'append' | 'replace'
  /**
   * Hears when the message field keeps the text. Until then, and when its author drops it there, whoever has it must not
   * forget it.
   */
  onTaken?: () => void
}

export interface PrefillOptions extends Partial<Omit<ComposerPrefill, 'text'>> {
  /** The conversation that it is meant for; without one, whichever is shown. */
  sessionId?: string
}

export interface MountedSession {
  sessionId: string
  scope: AssistantScope
  /** Not stored yet: that happens with its first message. */
  isDraft: boolean
  /** The author has asked for a new conversation; otherwise it stands there for want of any. */
  isWanted?: boolean
  /** The novel that it has made while the author watched. */
  madeProjectId?: string
}

/** What the pane is to show next. It takes the request when it looks, perhaps only once it has loaded. */
type PaneRequest =
  | { kind: 'draft'; scope: AssistantScope }
  | { kind: 'session'; sessionId: string; scope: AssistantScope }

interface AiAssistantState {
  isOpen: boolean
  /** The conversation that is shown, or the draft that will become one. It stays while the pane is closed. */
  mounted: MountedSession | null
  activeSessionId: string | null
  /** Which conversation to show could not be found out. */
  mountFailure: { retry: () => void } | null
  /** Of the next new conversation. */
  draftApprovalMode: AgentSettings['approvalMode']
  paneRequest: PaneRequest | null
  /** The author chose what the conversation is about, and needs no hint that the page shows something else. */
  hasExplicitScopeIntent: boolean
  prefill: (ComposerPrefill & { sessionId: string | null }) | null
  isComposerFocusRequested: boolean
  /** Moves on whenever somebody has asked for something that the pane should show, also while it is open. */
  chatIntentRevision: number

  openAssistant: () => void
  closeAssistant: () => void
  /** Opens the pane as the author left it; their storage is not there before they are known. */
  restoreAssistant: () => void
  setMounted: (mounted: MountedSession) => void
  /** Nothing is shown until the next one is found. */
  unmount: () => void
  setMountFailure: (failure: { retry: () => void } | null) => void
  setDraftApprovalMode: (mode: AgentSettings['approvalMode']) => void
  /** A new conversation, which is stored with its first message. */
  requestNewDraft: (scope: AssistantScope) => void
  openSessionFromHistory: (sessionId: string, scope: AssistantScope) => void
  takePaneRequest: () => PaneRequest | null
  requestComposerFocus: () => void
  /** Once for each request: a composer that comes later takes no caret from the chapter. */
  takeComposerFocusRequest: () => boolean
  setExplicitScopeIntent: (isExplicit: boolean) => void
  /** Puts a text into the composer; only the author sends it. */
  prefillComposer: (text: string, options?: PrefillOptions) => void
  openAssistantWithComposerPrefill: (text: string, options?: PrefillOptions) => void
  /** The text that waits for this conversation, once. */
  consumeComposerPrefill: (sessionId: string) => ComposerPrefill | null
}

const OPEN_KEY = 'quillVane_assistantOpen'

/** What the pane shows. What was said is the run registry's; lists of conversations come through `useRead`. */
export const useAiAssistantStore = create<AiAssistantState>()((set, get) => {
  const setOpen = (isOpen: boolean) => {
    accountStorage.setItem(OPEN_KEY, String(isOpen))
    set({ isOpen })
  }
  const request = (paneRequest: PaneRequest) =>
    set(({ chatIntentRevision }) => ({ paneRequest, chatIntentRevision: chatIntentRevision + 1 }))
  return {
    isOpen: false,
    mounted: null,
    activeSessionId: null,
    mountFailure: null,
    draftApprovalMode: 'manual',
    paneRequest: null,
    hasExplicitScopeIntent: false,
    prefill: null,
    isComposerFocusRequested: false,
    chatIntentRevision: 0,

    openAssistant() {
      setOpen(true)
      get().requestComposerFocus()
    },
    closeAssistant: () => setOpen(false),
    restoreAssistant: () => set({ isOpen: accountStorage.getItem(OPEN_KEY) === 'true' }),
    setMounted: (mounted) => set({ mounted, activeSessionId: mounted.sessionId, mountFailure: null }),
    unmount: () => set({ mounted: null, activeSessionId: null }),
    setMountFailure: (mountFailure) => set({ mountFailure }),
    setDraftApprovalMode: (draftApprovalMode) => set({ draftApprovalMode }),
    requestNewDraft: (scope) => request({ kind: 'draft', scope }),
    openSessionFromHistory: (sessionId, scope) => request({ kind: 'session', sessionId, scope }),
    takePaneRequest() {
      const { paneRequest } = get()
      if (paneRequest) set({ paneRequest: null })
      return paneRequest
    },
    requestComposerFocus: () => set({ isComposerFocusRequested: true }),
    takeComposerFocusRequest() {
      const { isComposerFocusRequested } = get()
      if (isComposerFocusRequested) set({ isComposerFocusRequested: false })
      return isComposerFocusRequested
    },
    setExplicitScopeIntent: (hasExplicitScopeIntent) => set({ hasExplicitScopeIntent }),
    prefillComposer(text, { references = [], mode = 'empty-only', sessionId = null, onTaken } = {}) {
      set(({ chatIntentRevision }) => ({
        prefill: { text, references, mode, sessionId, onTaken },
        chatIntentRevision: chatIntentRevision + 1,
      }))
      get().requestComposerFocus()
    },
    openAssistantWithComposerPrefill(text, options) {
      get().prefillComposer(text, options)
      get().openAssistant()
    },
    consumeComposerPrefill(sessionId) {
      const { prefill } = get()
      if (!prefill?.text || (prefill.sessionId !== null && prefill.sessionId !== sessionId)) return null
      set({ prefill: null })
      const { text, references, mode, onTaken } = prefill
      return { text, references, mode, onTaken }
    },
  }
})
