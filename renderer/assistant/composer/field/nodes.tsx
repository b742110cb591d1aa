import {
  $create,
  $getState,
  $setState,
  createState,
  DecoratorNode,
  type EditorConfig,
  TextNode,
} from 'lexical'
import type { ReactNode } from 'react'
import type { AiAgentTaskReference } from '../../../../shared/assistant/index.ts'
import { ReferenceChip } from '../../message/index.ts'

const referenceState = createState('ref', { parse: (json) => json as AiAgentTaskReference })

/** A reference that stands in the text as one character. */
export class ReferenceChipNode extends DecoratorNode<ReactNode> {
  override $config() {
    return this.config('reference-chip', {
      extends: DecoratorNode,
      stateConfigs: [{ flat: true, stateConfig: referenceState }],
    })
  }

  getReference(): AiAgentTaskReference {
    return $getState(this, referenceState)
  }

  override createDOM(): HTMLElement {
    return document.createElement('span')
  }

  override updateDOM(): boolean {
    return false
  }

  override decorate(): ReactNode {
    return <ReferenceChip reference={this.getReference()} />
  }

  override getTextContent(): string {
    return `@${this.getReference().label}`
  }

  /** The caret steps over a chip. If it could stop on one, no key of the plain-text editor would delete it. */
  override isKeyboardSelectable(): boolean {
    return false
  }
}

/** The command that leads a message: text that the author goes on editing. It takes the focus as a chip does. */
export class CommandNode extends TextNode {
  override $config() {
    return this.config('command', { extends: TextNode })
  }

  override createDOM(config: EditorConfig): HTMLElement {
    return this.#name(super.createDOM(config))
  }

  override updateDOM(previous: this, dom: HTMLElement, config: EditorConfig): boolean {
    this.#name(dom)
    return super.updateDOM(previous, dom, config)
  }

  #name(dom: HTMLElement): HTMLElement {
    dom.className =
      'rounded-(--radius-inner) text-(--color-text-accent) focus-visible:outline-2 focus-visible:outline-(--color-accent)'
    dom.dataset.commandToken = this.getTextContent().slice(1)
    dom.tabIndex = 0
    return dom
  }
}

export function $createReferenceChipNode(reference: AiAgentTaskReference): ReferenceChipNode {
  return $setState($create(ReferenceChipNode), referenceState, reference)
}
