import { MissingTemplateValueError, TemplateError } from './faults.ts'

// What the texts of a template can say beside their words: a variable, `{{hero}}`, and a passage that an optional choice
// keeps or drops, `{% if romance %}…{% else %}…{% endif %}`. There is nothing else, and no way to write these signs.

export type TemplateToken = { kind: 'text' | 'variable' | 'if'; value: string } | { kind: 'else' | 'endif' }

export type TemplateNode =
  | { kind: 'text' | 'variable'; value: string }
  | { kind: 'condition'; value: string; yes: TemplateNode[]; no: TemplateNode[] }

const NAME = '[A-Za-z_][A-Za-z0-9_]*'
const IDENTIFIER = new RegExp(`^${NAME}$`)
/** Whether parameters and choices can be called so. */
export const isTemplateName = (name: string): boolean => IDENTIFIER.test(name)

const SIGN = /\{\{|\{%|%\}|\}\}/
/** Any other text is only itself. */
export const holdsDirective = (text: string): boolean => SIGN.test(text)

const VARIABLE = new RegExp(`^\\{\\{\\s*(${NAME})\\s*\\}\\}$`)
const IF = new RegExp(`^\\{%\\s*if\\s+(${NAME})\\s*%\\}$`)
const ELSE = /^\{%\s*else\s*%\}$/
const ENDIF = /^\{%\s*endif\s*%\}$/

const CLOSINGS: Record<string, string> = { '{{': '}}', '{%': '%}' }
const MAX_DEPTH = 20

/** Cuts a text at its directives, of which each is a piece of its own. */
export function cutTemplateText(text: string): string[] {
  const pieces: string[] = []
  let done = 0
  for (const [start, end] of listTags(text)) {
    pieces.push(text.slice(done, start), text.slice(start, end))
    done = end
  }
  return [...pieces, text.slice(done)].filter((piece) => piece !== '')
}

export const tokenizeTemplateText = (text: string): TemplateToken[] => cutTemplateText(text).map(toToken)

/** From left to right; a sign that is never closed begins no tag. */
function listTags(text: string): [start: number, end: number][] {
  const tags: [number, number][] = []
  const unclosed = new Set<string>()
  for (let start = text.indexOf('{'); start >= 0;) {
    const sign = text.slice(start, start + 2)
    const closing = unclosed.has(sign) ? undefined : CLOSINGS[sign]
    const end = closing === undefined ? -1 : text.indexOf(closing, start + 2)
    if (closing !== undefined && end < 0) unclosed.add(sign)
    if (end >= 0) tags.push([start, end + 2])
    start = text.indexOf('{', end < 0 ? start + 1 : end + 2)
  }
  return tags
}

/** What a piece says, unless it is mere text or can't be understood. */
export function readDirective(piece: string): TemplateToken | undefined {
  const variable = VARIABLE.exec(piece)
  if (variable) return { kind: 'variable', value: variable[1]! }
  const condition = IF.exec(piece)
  if (condition) return { kind: 'if', value: condition[1]! }
  if (ELSE.test(piece)) return { kind: 'else' }
  return ENDIF.test(piece) ? { kind: 'endif' } : undefined
}

function toToken(piece: string): TemplateToken {
  const directive = readDirective(piece)
  if (!directive && holdsDirective(piece)) throw new TemplateError('malformedDirective')
  return directive ?? { kind: 'text', value: piece }
}

export function parseTemplateText(text: string): TemplateNode[] {
  const root: TemplateNode[] = []
  const open: { outer: TemplateNode[]; no: TemplateNode[]; hasElse: boolean }[] = []
  let current = root
  for (const token of tokenizeTemplateText(text)) {
    const innermost = open.at(-1)
    switch (token.kind) {
      case 'text':
      case 'variable':
        current.push(token as TemplateNode)
        break
      case 'if': {
        if (open.length === MAX_DEPTH) throw new TemplateError('nestedTooDeeply')
        const condition = { kind: 'condition', value: token.value, yes: [], no: [] } satisfies TemplateNode
        current.push(condition)
        open.push({ outer: current, no: condition.no, hasElse: false })
        current = condition.yes
        break
      }
      case 'else':
        if (!innermost || innermost.hasElse) throw new TemplateError('unexpectedElse')
        innermost.hasElse = true
        current = innermost.no
        break
      case 'endif':
        if (!innermost) throw new TemplateError('unexpectedEndif')
        open.pop()
        current = innermost.outer
        break
    }
  }
  if (open.length) throw new TemplateError('unclosedCondition')
  return root
}

export interface TemplateReferences {
  parameters: string[]
  choices: string[]
}

/** What a text names, each name once, in the order in which it is read. */
export function templateReferences(text: string): TemplateReferences {
  const parameters = new Set<string>()
  const choices = new Set<string>()
  const visit = (nodes: readonly TemplateNode[]) => {
    for (const node of nodes) {
      if (node.kind === 'variable') parameters.add(node.value)
      if (node.kind !== 'condition') continue
      choices.add(node.value)
      visit(node.yes)
      visit(node.no)
    }
  }
  visit(parseTemplateText(text))
  return { parameters: [...parameters], choices: [...choices] }
}

/** What a dropped passage names needs neither value nor choice. */
export function renderTemplate(
  text: string,
  values: Readonly<Record<string, string>>,
  choices: Readonly<Record<string, boolean>> = {},
): string {
  const render = (nodes: readonly TemplateNode[]): string =>
    nodes
      .map((node) => {
        const { value: name } = node
        if (node.kind === 'condition') {
          if (!Object.hasOwn(choices, name)) throw new TemplateError('choiceMissing', { name })
          return render(choices[name] ? node.yes : node.no)
        }
        if (node.kind === 'text') return node.value
        const value = Object.hasOwn(values, name) ? values[name]! : ''
        if (!value.trim()) throw new MissingTemplateValueError(name)
        return value
      })
      .join('')
  return render(parseTemplateText(text))
}
