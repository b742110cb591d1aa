/*
 * Writes random characters into a chapter of a victim, either as a typist with a headless Lexical
 * editor that sends Yjs updates, or as an assistant that appends prose. Characters come from a
 * shared ledger, which hears that one is saved only after the victim has answered, so that it
 * never claims more than was acknowledged. A typist's saves run one after another through a chain
 * of promises. Others' updates arrive as pushes, and a typist whose editor refuses one connects
 * anew.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import { $createParagraphNode, $createTextNode, $getRoot, $isElementNode, type TextNode } from 'lexical'
import * as Y from 'yjs'
import { type HeadlessEditor, openHeadlessEditor } from '../../shared/document/headless-editor.ts'
import type { ChapterDocumentEvent } from '../../shared/document/index.ts'
import type { Ledger } from './ledger.ts'
import type { Victim } from './victim-process.ts'

/**
 * A whole number from 0 to limit - 1: chance(6) gives 0 to 5. A limit of 0 gives 0, which
 * typeSomewhere relies on in an empty chapter.
 */
export const chance = (limit: number) => Math.floor(Math.random() * limit)
/** Longer than any key is away from the next one, and short enough to be hit often. */
const PAUSE_MS = 6

/** An author in a window, typing with the editor that pages show and saving as they do. */
export class Typist {
  readonly #victim: Victim
  readonly #ledger: Ledger
  readonly #chapterId: string
  readonly #windowId: string
  #editor: HeadlessEditor = openHeadlessEditor()
  #connectionToken = ''
  /** What others write while the chapter is being opened. */
  #heldBack: Uint8Array[] | undefined
  #isLost = false
  #saving: Promise<void> = Promise.resolve()
  #unsent: Uint8Array[] = []

  static async sitDown(victim: Victim, ledger: Ledger, chapterId: string, windowId: string): Promise<Typist> {
    const typist = new Typist(victim, ledger, chapterId, windowId)
    await typist.#open()
    return typist
  }

  private constructor(victim: Victim, ledger: Ledger, chapterId: string, windowId: string) {
    this.#victim = victim
    this.#ledger = ledger
    this.#chapterId = chapterId
    this.#windowId = windowId
    // Listening starts before #open sends the first request, so no push to this window is missed.
    victim.listen(windowId, (channel, payload) => {
      if (channel !== 'chapterYjsDocEvent') return
      const { updateBytes } = payload as ChapterDocumentEvent
      if (this.#heldBack) this.#heldBack.push(updateBytes)
      else this.#receive(updateBytes)
    })
  }

  async #open(): Promise<void> {
    // Set before the request, since updates can arrive while the handshake is under way and the
    // new editor doesn't exist yet. They are replayed into it below; one that the handshake's
    // state already holds does no harm, because applying a Yjs update twice changes nothing.
    this.#heldBack = []
    const handshake = await this.#victim.request(this.#windowId, 'chapterYjsConnect', {
      chapterId: this.#chapterId,
    })
    this.#connectionToken = handshake.connectionToken
    this.#editor = openHeadlessEditor(handshake.stateUpdate)
    this.#editor.onUpdate((update) => this.#unsent.push(update))
    // Cleared before the replay, because a held-back update that is refused has to set it again.
    this.#isLost = false
    const heldBack = this.#heldBack
    this.#heldBack = undefined
    for (const update of heldBack) this.#receive(update)
  }

  get text(): string {
    return this.#editor.plainText()
  }

  async type(until: AbortSignal): Promise<void> {
    while (!until.aborted) {
      if (this.#isLost) {
        // What is still being saved has to arrive first, or the state that the new connection
        // starts from would lack it.
        await this.saved()
        await this.#open()
      }
      this.pressKey()
      // A refused save ends the typing; one that is never answered does not.
      await Promise.race([this.#saving, delay(chance(PAUSE_MS))])
    }
  }

  /** Resolves when everything typed so far has been saved. */
  saved(): Promise<void> {
    return this.#saving
  }

  pressKey(): void {
    const old = chance(6) === 0 ? this.#findSaved() : undefined
    if (old) {
      // Noted before the edit, and as deleted only once the victim has staged it. A kill in
      // between leaves the character as 'deleting', not as 'saved'.
      this.#ledger.note(old.character, 'deleting')
      this.#editor.edit(() => {
        old.node.setTextContent(old.node.getTextContent().replace(old.character, ''))
      })
      this.#save(() => this.#ledger.note(old.character, 'deleted'))
      return
    }
    const character = this.#ledger.newCharacter()
    this.#editor.edit(() => typeSomewhere(character))
    this.#save(() => this.#ledger.note(character, 'saved'))
  }

  #findSaved(): { node: TextNode; character: string } | undefined {
    let found: { node: TextNode; character: string } | undefined
    // Only reads, but Lexical's $ functions need an active editor. The callback has to run at
    // once, since the result is returned right after it.
    this.#editor.edit(() => {
      const texts = $getRoot().getAllTextNodes()
      const node = texts[chance(texts.length || 1)]
      // Array.from splits by code points, so a character made of two UTF-16 units stays whole.
      const character = Array.from(node?.getTextContent() ?? '').find((each) => this.#ledger.isSaved(each))
      if (node && character) found = { node, character }
    })
    return found
  }

  #receive(update: Uint8Array): void {
    if (!this.#editor.receive(update)) this.#isLost = true
  }

  /**
   * Takes the gathered updates, the token and a new id at once, before waiting its turn, so that
   * later keys go into a save of their own.
   */
  #save(onStaged: () => void): void {
    const updateBytes = Y.mergeUpdates(this.#unsent)
    this.#unsent = []
    const update = {
      chapterId: this.#chapterId,
      connectionToken: this.#connectionToken,
      clientUpdateId: randomUUID(),
    }
    this.#saving = this.#saving.then(async () => {
      await this.#victim.request(this.#windowId, 'chapterYjsStageUpdate', { ...update, updateBytes })
      // A staged update already counts as saved, even if the victim dies before the commit.
      onStaged()
      await this.#victim.request(this.#windowId, 'chapterYjsCommitUpdate', update)
    })
    // Keeps a refusal from becoming an unhandled rejection. #saving itself stays rejected, so type
    // and saved still meet the error, and later saves are not sent.
    this.#saving.catch(() => {})
  }
}

function typeSomewhere(character: string): void {
  const root = $getRoot()
  const block = root.getChildAtIndex(chance(root.getChildrenSize()))
  // An empty chapter has no block at index 0, so its first character gets a new paragraph;
  // otherwise that happens about one time in five.
  if (!$isElementNode(block) || chance(5) === 0) {
    const paragraph = $createParagraphNode().append($createTextNode(character))
    if (block) block.insertAfter(paragraph)
    else root.append(paragraph)
    return
  }
  const texts = block.getAllTextNodes()
  const text = texts[chance(texts.length || 1)]
  // The added 1 lets the end be hit: in 'abc' the offset is 0 to 3, and 3 appends.
  if (text) text.spliceText(chance(text.getTextContentSize() + 1), 0, character)
  else block.append($createTextNode(character))
}

/** The third writer: it appends, as the assistant does, and sometimes has the text stored. */
export async function assist(
  victim: Victim,
  ledger: Ledger,
  chapterId: string,
  until: AbortSignal,
): Promise<void> {
  while (!until.aborted) {
    const character = ledger.newCharacter()
    // Once the victim is killed this never settles, so the loop stops here and the character is
    // not noted as saved.
    await victim.tell({ prose: character, chapterId, inTransaction: chance(2) === 0 })
    ledger.note(character, 'saved')
    if (chance(4) === 0) await victim.tell({ checkpoint: chapterId })
    await delay(chance(3 * PAUSE_MS))
  }
}
