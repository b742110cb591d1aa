import type { ReactNode } from 'react'
import { Heading } from '../../../kit/index.ts'

interface SectionHeaderProps {
  /** By this the section is named. */
  id: string
  title: string
  description: string
  actions?: ReactNode
}

/** What a section is about, and what can be done with all of it. */
export function SectionHeader({ id, title, description, actions }: SectionHeaderProps) {
  return (
    <header className="flex items-start justify-between gap-6">
      <div>
        <Heading level={2} accessibilityLevel={1} id={id}>
          {title}
        </Heading>
        <p className="text-pretty text-(--color-text-secondary)">{description}</p>
      </div>
      {actions}
    </header>
  )
}
