/*
 * Gives the sections of a report their common frame, a labelled region with heading, optional
 * count and optional aside, and a small style for notes.
 */
import { type ReactNode, useId } from 'react'
import { Heading, Text } from '../../../../kit/index.ts'

interface ReportSectionProps {
  title: string
  /**
   * Left out or 0, no number is drawn, so an empty section shows its bare title.
   */
  count?: number
  /** At the end of the heading. */
  aside?: ReactNode
  children: ReactNode
}

/** One of the things that a report tells of. */
export function ReportSection({ title, count = 0, aside, children }: ReportSectionProps) {
  // Ties the section to its heading for screen readers; useId keeps it unique with several
  // sections on a page.
  const id = useId()
  return (
    <section
      aria-labelledby={id}
      className="flex flex-col gap-2 border-(--color-border) py-4 [section+&]:border-t"
    >
      <header className="flex min-h-7 items-center gap-2">
        <Heading level={4} accessibilityLevel={3} id={id} className="me-auto">
          {title}
          {count > 0 && (
            <span className="ms-1 font-normal text-(--color-text-secondary) tabular-nums">{count}</span>
          )}
        </Heading>
        {aside}
      </header>
      {children}
    </section>
  )
}

export const ReportNote = ({ children }: { children: ReactNode }) => (
  <Text type="supporting" display="block">
    {children}
  </Text>
)
