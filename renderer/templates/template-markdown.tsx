import { useMemo } from 'react'
import type { Components, Options } from 'react-markdown'
import type { TemplateChoice, TemplateParameter } from '../../shared/templates/index.ts'
import { Markdown } from '../shell/index.ts'
import { FILLED, FilledText } from './filled-text.tsx'
import { templateTokens, TemplateTokenText } from './template-text.tsx'

interface TemplateMarkdownProps {
  /** With its variables, or filled in. */
  content: string
  parameters?: readonly TemplateParameter[]
  choices?: readonly TemplateChoice[]
}

/** A longer text of a template as its author reads it. Its links lead nowhere: they are part of a design. */
export function TemplateMarkdown({ content, parameters, choices }: TemplateMarkdownProps) {
  const { marked, components } = useMemo(() => {
    const tokens = templateTokens(content)
    const components: Components = {
      a: ({ children }) => children,
      img: ({ alt }) => alt,
      span({ node, children }) {
        const piece = node?.properties.dataPiece
        if (typeof piece !== 'string') return children
        const token = tokens[Number(piece.slice(1, -1))]
        if (!piece.startsWith(NUMBERED) || !token) return <FilledText text={piece} />
        return <TemplateTokenText token={token} parameters={parameters} choices={choices} />
      },
    }
    const marked = tokens.map((token, index) => (token.kind === 'text' ? token.value : numbered(index)))
    return { marked: marked.join(''), components }
  }, [content, parameters, choices])
  return <Markdown content={marked} components={components} transforms={TRANSFORMS} />
}

// Names may hold signs of Markdown. They go through it as numbers, between two more signs that nobody can type.
const NUMBERED = '\uE002'
const numbered = (index: number) => `${NUMBERED}${index}\uE003`
const PIECES = new RegExp(`${FILLED.source}|(${NUMBERED}\\d+\uE003)`)

interface TextNode {
  type: string
  value?: string
  children?: TextNode[]
  data?: object
}

/** Cuts every text, code included, at the pieces that are drawn in a way of their own. */
function cutPieces(node: TextNode): void {
  for (const child of node.children ?? []) cutPieces(child)
  const parts = node.value?.split(PIECES).filter(Boolean) ?? []
  if (!parts.some((part) => PIECES.test(part))) return
  node.data = {
    ...(node.type === 'text' && { hName: 'span' }),
    hChildren: parts.map((value) =>
      PIECES.test(value)
        ? { type: 'element', tagName: 'span', properties: { dataPiece: value }, children: [] }
        : { type: 'text', value },
    ),
  }
}

const TRANSFORMS: Options['remarkPlugins'] = [() => cutPieces]
