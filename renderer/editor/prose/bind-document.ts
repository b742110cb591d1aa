import {
  type Binding,
  CONNECTED_COMMAND,
  createBinding,
  createUndoManager,
  type Provider,
  syncLexicalUpdateToYjs,
  syncYjsChangesToLexical,
} from '@lexical/yjs'
import {
  $getRoot,
  COLLABORATION_TAG,
  COMMAND_PRIORITY_EDITOR,
  type EditorState,
  HISTORIC_TAG,
  type LexicalEditor,
  mergeRegister,
  REDO_COMMAND,
  UNDO_COMMAND,
  type UpdateListener,
} from 'lexical'
import * as Y from 'yjs'
import { BODY_BINDING, bodyOf, isWhole, readBody } from '../../../shared/document/index.ts'
import { type ChapterProvider, IPC_PROVIDER_ORIGIN } from '../connection/provider.ts'
import { changedBlocks } from './changed-blocks.ts'

type EditorUpdate = Parameters<UpdateListener>[0]
type BoundBlock = Binding['root']

const NO_ELEMENTS: EditorUpdate['dirtyElements'] = new Map()

/**
 * Writes what an author did into the document. The library compares every block of the chapter at every key;
 * while none comes, goes or moves, it is enough to compare those that were touched.
 */
function writeToDocument(binding: Binding, provider: Provider, update: EditorUpdate): void {
  const { prevEditorState, editorState, dirtyElements, dirtyLeaves, normalizedNodes, tags } = update
  const isWritten = tags.has(COLLABORATION_TAG) || tags.has(HISTORIC_TAG)
  const blocks =
    isWritten || !dirtyElements.has('root')
      ? undefined
      : changedBlocks(prevEditorState, editorState, dirtyElements.keys())?.map(
          (block) => [block, binding.collabNodeMap.get(block.getKey())] as const,
        )
  const isEnough = blocks?.every(([, bound]) => isBoundBlock(binding, bound))
  binding.doc.transact(() => {
    if (blocks && isEnough) {
      const before = prevEditorState._nodeMap
      editorState.read(() => {
        for (const [block, bound] of blocks) {
          if (!isBoundBlock(binding, bound)) continue
          bound.syncPropertiesFromLexical(binding, block, before)
          bound.syncChildrenFromLexical(binding, block, before, dirtyElements, dirtyLeaves)
        }
      })
    }
    // It also notes where the caret is.
    syncLexicalUpdateToYjs(
      binding,
      provider,
      prevEditorState,
      editorState,
      isEnough ? NO_ELEMENTS : dirtyElements,
      dirtyLeaves,
      normalizedNodes,
      tags,
    )
  }, binding)
}

/** The library keeps the class to itself; the root is of it. */
const isBoundBlock = (binding: Binding, bound: unknown): bound is BoundBlock =>
  bound instanceof binding.root.constructor

/**
 * Remembers the caret by the characters around it, so that it stays among them when others write before it or
 * a step of the history is taken back. Nobody else sees it.
 */
function ownCaret(): Provider['awareness'] {
  let own: ReturnType<Provider['awareness']['getLocalState']> = {
    anchorPos: null,
    focusPos: null,
    focusing: true,
    name: '',
    color: '',
    awarenessData: {},
  }
  return {
    getLocalState: () => own,
    setLocalState: (state) => {
      own = state
    },
    setLocalStateField: () => {},
    getStates: () => new Map(),
    on: () => {},
    off: () => {},
  }
}

const undoManagers = new WeakMap<LexicalEditor, Y.UndoManager>()

/** The history of what this editor's author has done, while a document is bound to it. */
export const undoManagerOf = (editor: LexicalEditor): Y.UndoManager | undefined => undoManagers.get(editor)

const drawNoCursors = () => {}

/**
 * Makes the editor show and change one chapter document, until the result is called. An editor is bound once
 * in its life: what it shows belongs to that document. Where authors have changed the same words at the same
 * time, an editor can lose count of the document; `onLost` then says that the chapter has to be opened anew.
 */
export function bindDocument(
  editor: LexicalEditor,
  doc: Y.Doc,
  provider: ChapterProvider,
  onLost: () => void,
): () => void {
  const withCaret: Provider = { ...provider, awareness: ownCaret() }
  const binding = createBinding(editor, withCaret, BODY_BINDING, doc, new Map([[BODY_BINDING, doc]]))
  const body = bodyOf(doc)
  const undoManager = createUndoManager(binding, body)
  undoManagers.set(editor, undoManager)

  let isOpen = false
  /** Alone with a document an editor never loses count, so that only what comes after others is looked at. */
  let isShared = false
  const onChange = (events: Y.YEvent<Y.Text>[], { origin }: Y.Transaction) => {
    if (origin === binding) return
    isShared ||= isOpen && origin === IPC_PROVIDER_ORIGIN
    syncYjsChangesToLexical(binding, withCaret, events, origin instanceof Y.UndoManager, drawNoCursors)
  }
  const hasLostCount = (state: EditorState) =>
    !isWhole(body) || readBody(body).plainText !== state.read(() => $getRoot().getTextContent())
  const onStatus = ({ status }: { status: string }) => {
    isOpen = true
    editor.dispatchCommand(CONNECTED_COMMAND, status === 'connected')
  }
  // oxlint-disable-next-line typescript/no-explicit-any -- the library's own type of these events
  body.observeDeep(onChange as (events: Y.YEvent<any>[], transaction: Y.Transaction) => void)
  provider.on('status', onStatus)
  const unregister = mergeRegister(
    editor.registerUpdateListener((update) => {
      writeToDocument(binding, withCaret, update)
      const { tags, editorState } = update
      const isFromDocument = tags.has(COLLABORATION_TAG) || tags.has(HISTORIC_TAG)
      if (isShared && isFromDocument && hasLostCount(editorState)) onLost()
    }),
    editor.registerCommand(
      UNDO_COMMAND,
      () => {
        undoManager.undo()
        return true
      },
      COMMAND_PRIORITY_EDITOR,
    ),
    editor.registerCommand(
      REDO_COMMAND,
      () => {
        undoManager.redo()
        return true
      },
      COMMAND_PRIORITY_EDITOR,
    ),
  )
  void provider.connect()

  return () => {
    provider.disconnect()
    provider.off('status', onStatus)
    unregister()
    undoManagers.delete(editor)
    undoManager.destroy()
  }
}
