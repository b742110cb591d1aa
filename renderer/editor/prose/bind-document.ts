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
  type ElementNode,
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
import { divideHistory } from './history-steps.ts'

type EditorUpdate = Parameters<UpdateListener>[0]
type BoundBlock = Binding['root']

const NO_ELEMENTS: EditorUpdate['dirtyElements'] = new Map()

/**
 * Writes what an author did into the document. The library compares every block of the chapter at every key;
 * while none comes, goes or moves, it is enough to compare those that were touched.
 */
function writeToDocument(
  binding: Binding,
  provider: Provider,
  update: EditorUpdate,
  beginStep: (areBlocksChanged: boolean) => void,
): void {
  const { prevEditorState, editorState, dirtyElements, dirtyLeaves, normalizedNodes, tags } = update
  const isOurs = !isFromDocument(update)
  const touched = isOurs ? findTouchedBlocks(binding, update) : undefined
  if (isOurs && dirtyElements.has('root')) beginStep(!touched)
  binding.doc.transact(() => {
    editorState.read(() => {
      const before = prevEditorState._nodeMap
      for (const [block, bound] of touched ?? []) {
        bound.syncPropertiesFromLexical(binding, block, before)
        bound.syncChildrenFromLexical(binding, block, before, dirtyElements, dirtyLeaves)
      }
    })
    // It also notes where the caret is.
    syncLexicalUpdateToYjs(
      binding,
      provider,
      prevEditorState,
      editorState,
      touched ? NO_ELEMENTS : dirtyElements,
      dirtyLeaves,
      normalizedNodes,
      tags,
    )
  }, binding)
}

/** What others wrote, or what the history took back, came from the document itself. */
const isFromDocument = ({ tags }: EditorUpdate) => tags.has(COLLABORATION_TAG) || tags.has(HISTORIC_TAG)

/** Each block with its counterpart in the document; undefined when that is not enough to tell what happened. */
function findTouchedBlocks(
  binding: Binding,
  { prevEditorState, editorState, dirtyElements }: EditorUpdate,
): [ElementNode, BoundBlock][] | undefined {
  const blocks = changedBlocks(prevEditorState, editorState, dirtyElements.keys())
  if (!blocks) return undefined
  const touched: [ElementNode, BoundBlock][] = []
  for (const block of blocks) {
    const bound = binding.collabNodeMap.get(block.getKey())
    // The library keeps the class to itself; the root is of it.
    if (!(bound instanceof binding.root.constructor)) return undefined
    touched.push([block, bound as BoundBlock])
  }
  return touched
}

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
  const beginStep = divideHistory(undoManager)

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
      writeToDocument(binding, withCaret, update, beginStep)
      if (isShared && isFromDocument(update) && hasLostCount(update.editorState)) onLost()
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
