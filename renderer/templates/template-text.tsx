/*
 * Cuts template text into tokens and presents them, either as elements, with chips for variables
 * and muted signs around conditional parts, or as a plain string. Both ways go through
 * templateTokens, which turns unreadable text into a single text token, so callers need no error
 * handling of their own.
 */
import { Braces } from 'lucide-react'
import {
  type TemplateChoice,
  type TemplateParameter,
  type TemplateToken,
  tokenizeTemplateText,
} from '../../shared/templates/index.ts'
import { Icon } from '../kit/index.ts'
import { useTranslation } from '../shell/index.ts'

interface Named {
  parameters?: readonly TemplateParameter[]
  choices?: readonly TemplateChoice[]
}

/** A text of a template as its author reads it: variables by their names, and where a part depends on a choice. */
export const TemplateText = ({ text = '', ...named }: Named & { text: string | undefined }) =>
  templateTokens(text).map((token, index) => <TemplateTokenText key={index} token={token} {...named} />)

/**
 * Draws a single token, so that TemplateMarkdown can set it inside text that has already been laid
 * out.
 */
export function TemplateTokenText({
  token,
  parameters = [],
  choices = [],
}: Named & { token: TemplateToken }) {
  const { t } = useTranslation()
  switch (token.kind) {
    case 'text':
      return token.value
    case 'variable':
      return (
        <TemplateVariableToken
          name={token.value}
          parameter={parameters.find(({ key }) => key === token.value)}
        />
      )
    case 'if': {
      // A choice that the template doesn't list is shown by its id.
      const label = choices.find(({ id }) => id === token.value)?.label ?? token.value
      return <Sign>{t('templates.text.when', { label })}</Sign>
    }
    case 'else':
      return <Sign>{t('templates.text.otherwise')}</Sign>
    case 'endif':
      return <Sign>{t('templates.text.end')}</Sign>
  }
}

/** The same where only plain words can stand. */
export const templateWords = (text: string, parameters: readonly TemplateParameter[] = []): string =>
  templateTokens(text)
    .map((token) => {
      if (token.kind === 'text') return token.value
      // Only the marks of a condition vanish. The words between them stay, those of an else part
      // too.
      if (token.kind !== 'variable') return ''
      // An empty label gives way to the key, so a variable doesn't vanish from the sentence.
      return parameters.find(({ key }) => key === token.value)?.label || token.value
    })
    .join('')

/** What can't be read as such a text is shown as it was typed. */
export function templateTokens(text: string): TemplateToken[] {
  try {
    return tokenizeTemplateText(text)
  } catch {
    // 'Half {{open' thus comes out just as it went in.
    return [{ kind: 'text', value: text }]
  }
}

export function TemplateVariableToken({ name, parameter }: { name: string; parameter?: TemplateParameter }) {
  // Without a label, '__hero__' is shown as 'hero'. A name of underscores alone would be stripped
  // to nothing, so it is then shown whole.
  const label = parameter?.label || name.replace(/^_+|_+$/g, '') || name
  return (
    <span
      data-variable={name}
      title={parameter?.description || parameter?.defaultValue || undefined}
      className="mx-px inline-flex items-center gap-0.5 rounded-(--radius-inner) bg-(--color-accent-muted) px-1 align-bottom font-sans text-[13px] leading-5 font-medium text-(--color-text-accent)"
    >
      <Icon icon={Braces} size="xsm" />
      {label}
    </span>
  )
}

const Sign = ({ children }: { children: string }) => (
  <span className="mx-px rounded-(--radius-inner) bg-(--color-neutral) px-1 font-sans text-(length:--text-supporting-size) text-(--color-text-secondary)">
    {children}
  </span>
)
