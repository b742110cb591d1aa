import { $create, $getState, $setState, createState, DecoratorNode } from 'lexical'
import type { ReactNode } from 'react'
import { TemplateText } from '../../../../templates/index.ts'
import { useTemplateEditing } from './editing-context.ts'

const sourceState = createState('source', { parse: (json) => (typeof json === 'string' ? json : '') })

/** A directive that stands in the text as one character. In the text of the template it is written as it was typed. */
export class TemplateTokenNode extends DecoratorNode<ReactNode> {
  override $config() {
    return this.config('template-token', {
      extends: DecoratorNode,
      stateConfigs: [{ flat: true, stateConfig: sourceState }],
    })
  }

  override createDOM(): HTMLElement {
    return document.createElement('span')
  }

  override updateDOM(): boolean {
    return false
  }

  override decorate(): ReactNode {
    return <Directive source={this.getTextContent()} />
  }

  override getTextContent(): string {
    return $getState(this, sourceState)
  }

  /** The caret steps over it, and the keys that delete a character delete it. */
  override isKeyboardSelectable(): boolean {
    return false
  }
}

export const $createTemplateTokenNode = (source: string): TemplateTokenNode =>
  $setState($create(TemplateTokenNode), sourceState, source)

export function Directive({ source }: { source: string }) {
  const { parameters, choices } = useTemplateEditing()
  return <TemplateText text={source} parameters={parameters} choices={choices} />
}
