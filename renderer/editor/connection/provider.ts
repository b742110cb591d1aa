import type { Provider } from '@lexical/yjs'
import * as Y from 'yjs'
import { NO_CARETS } from '../../../shared/document/no-carets.ts'
import { quillVane } from '../../shell/index.ts'
import type { ChapterApi } from './chapter-api.ts'
import { onBackFromElsewhere } from './other-windows.ts'
import { type ChapterEditOutbox, type OutboxEditor, outboxOf } from './outbox.ts'

/** Marks what came from the main process: it is no step of the author's history. */
export const IPC_PROVIDER_ORIGIN = Symbol('main process')

interface ProviderEvents {
  /** "connected" is the only status in which the author may write. */
  status: { status: 'connected' | 'disconnected' }
  sync: boolean
  /** What came in from the main process, the first time all that it holds. */
  update: Uint8Array
}

type Listen = <Type extends keyof ProviderEvents>(
  type: Type,
  listener: (event: ProviderEvents[Type]) => void,
) => void
export type ChapterProvider = Provider & {
  on: Listen
  off: Listen
  /** Lets what others write wait until `letIn`. */
  holdBack(): void
  letIn(): void
  /** The editor can't show the chapter any longer: what is typed there would reach no document. */
  giveUp(error: unknown): void
}

export interface ChapterProviderOptions extends Omit<OutboxEditor, 'doc' | 'connect'> {
  /** False when the chapter could not be opened, or no longer be written in. */
  onConnectionChange?: (isConnected: boolean, error?: unknown) => void
}

const nothing = () => {}

/**
 * Ties an editor's copy of a chapter to the one in the main process: what the author types goes into the
 * chapter's outbox, what others write comes in. Nothing is asked of the main process before `connect`.
 */
export function createIpcCollabProvider(
  chapterId: string,
  doc: Y.Doc,
  api: ChapterApi = quillVane,
  options: ChapterProviderOptions = {},
): ChapterProvider {
  /** Taken anew at every connection, since one that is empty ends with its editor. */
  let outbox: ChapterEditOutbox
  const listeners = new Map<string, Set<(event: never) => void>>()
  const tell = (isConnected: boolean, error?: unknown) => {
    emit('status', { status: isConnected ? 'connected' : 'disconnected' })
    options.onConnectionChange?.(isConnected, error)
  }
  const emit = <Type extends keyof ProviderEvents>(type: Type, event: ProviderEvents[Type]) => {
    for (const listener of listeners.get(type) ?? []) (listener as (event: unknown) => void)(event)
  }
  const receive = (update: Uint8Array) => {
    Y.applyUpdate(doc, update, IPC_PROVIDER_ORIGIN)
    emit('update', update)
  }

  /** Raised whenever the editor comes or goes: a handshake that answers an earlier one is given back. */
  let epoch = 0
  let token: string | undefined
  let handshake: Promise<string | undefined> | undefined
  /** What others write while the state is on its way, or the editor cannot take it in; else undefined. */
  let heldBack: Uint8Array[] | undefined
  let isComposing = false
  let stopListening = nothing

  async function shakeHands(own: number, earlier?: string): Promise<string | undefined> {
    heldBack ??= []
    // What is saved while the state is on its way is perhaps not in it, and nobody sends it again.
    const { unsaved } = outbox
    let connectionToken: string | undefined
    try {
      const answer = await api.connectChapterYjs({ chapterId })
      connectionToken = answer.connectionToken
      if (own === epoch) show([answer.stateUpdate, ...unsaved])
      // Unless the editor could not show it.
      if (own === epoch) {
        // Not before: whoever listens makes the document encode again all that it takes in.
        doc.on('update', onUpdate)
        token = connectionToken
        tell(true)
        emit('sync', true)
        outbox.connected(connectionToken)
        if (earlier !== undefined) giveBack(earlier)
        return connectionToken
      }
    } catch (error) {
      console.error(`[chapter-provider] chapter ${chapterId} could not be opened`, error)
      // Where there was a connection before, it may still be good; else the next text tells.
      if (own === epoch && earlier === undefined) tell(false, error)
    }
    if (connectionToken !== undefined) giveBack(connectionToken)
    return undefined
  }

  function show(state: readonly Uint8Array[]): void {
    // One update for all of it: the editor draws the chapter once.
    const all = Y.mergeUpdates([...state, ...(heldBack ?? [])])
    heldBack = isComposing ? [all] : undefined
    if (!isComposing) receive(all)
  }

  const giveBack = (connectionToken: string) =>
    void api.disconnectChapterYjs({ chapterId, connectionToken }).catch(nothing)

  const onUpdate = (update: Uint8Array, origin: unknown) => {
    if (origin !== IPC_PROVIDER_ORIGIN) outbox.add(update)
  }

  /** `earlier`: the connection whose place the new one takes, unless that is gone. */
  const connect = (earlier?: string) => {
    const own = epoch
    return (handshake ??= shakeHands(own, earlier).finally(() => {
      if (own !== epoch) return
      handshake = undefined
      if (earlier !== undefined) letIn()
    }))
  }

  const letIn = () => {
    // Else what is held back waits for the state, and comes with it.
    if (handshake || isComposing || !heldBack) return
    const updates = heldBack
    heldBack = undefined
    if (updates.length > 0) receive(Y.mergeUpdates(updates))
  }

  const editor: OutboxEditor = {
    ...options,
    doc,
    connect: () => connect(),
    onDeleted() {
      emit('status', { status: 'disconnected' })
      options.onDeleted?.()
    },
  }

  const disconnect = () => {
    if (stopListening === nothing) return
    epoch += 1
    stopListening()
    stopListening = nothing
    heldBack = undefined
    isComposing = false
    const connectionToken = token
    token = undefined
    // Saving goes on under the old token, which is good until the goodbye.
    void outbox.detach(editor, connectionToken).then(() => {
      if (connectionToken !== undefined) giveBack(connectionToken)
    })
  }

  return {
    awareness: NO_CARETS,
    connect() {
      if (stopListening !== nothing) return
      epoch += 1
      handshake = undefined
      outbox = outboxOf(chapterId, api)
      outbox.attach(editor)
      const stops = [
        () => doc.off('update', onUpdate),
        api.onChapterYjsDocEvent((event) => {
          if (event.chapterId !== chapterId) return
          if (heldBack) heldBack.push(event.updateBytes)
          else receive(event.updateBytes)
        }),
        api.onChapterYjsDocClosed((event) => {
          if (event.chapterId === chapterId) outbox.abandon()
        }),
        // Whoever joins or deletes what they have changed elsewhere, and don't see changed, would write it twice.
        onBackFromElsewhere(chapterId, () => void connect(token)),
      ]
      stopListening = () => {
        for (const stop of stops) stop()
      }
      heldBack = []
      void connect()
    },
    disconnect,
    holdBack() {
      isComposing = true
      heldBack ??= []
    },
    giveUp(error) {
      disconnect()
      tell(false, error)
    },
    letIn() {
      isComposing = false
      letIn()
    },
    on(type: string, listener: (event: never) => void) {
      const others = listeners.get(type) ?? new Set()
      listeners.set(type, others.add(listener))
    },
    off(type: string, listener: (event: never) => void) {
      listeners.get(type)?.delete(listener)
    },
  } as ChapterProvider
}
