import { type ComponentProps, type ComponentType, createContext, type ReactNode, useContext } from 'react'
import { defaultUrlTransform } from 'react-markdown'

type LinkView = ComponentType<ComponentProps<'a'>>

/** Where the links of a text may lead, and how they look. */
interface MarkdownPolicyValue {
  transformUrl: (url: string) => string
  Link: LinkView
}

/** Opens in the system's browser. A link that leads nowhere is plain text. */
export function SafeWebLink({ href, children, ...attributes }: ComponentProps<'a'>) {
  if (!href?.trim()) return <span {...attributes}>{children}</span>
  return (
    <a href={href} target="_blank" rel="noreferrer" {...attributes}>
      {children}
    </a>
  )
}

const PolicyContext = createContext<MarkdownPolicyValue>({
  transformUrl: defaultUrlTransform,
  Link: SafeWebLink,
})

export const useMarkdownPolicy = (): MarkdownPolicyValue => useContext(PolicyContext)

/** Gives the texts inside another rule for their links; `value` must be stable. */
export function MarkdownPolicy({ value, children }: { value: MarkdownPolicyValue; children: ReactNode }) {
  return <PolicyContext value={value}>{children}</PolicyContext>
}
