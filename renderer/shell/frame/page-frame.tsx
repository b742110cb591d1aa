import { type ReactNode, useId } from 'react'
import { Heading } from '../../kit/index.ts'
import { cn } from '../cn.ts'

interface PageHeadProps {
  title: string
  titleId?: string
  /** What the page is for, in one sentence. */
  note?: ReactNode
  actions?: ReactNode
  className?: string
}

/** The head of a page: its title, what it is for, and what can be done with all of it. */
export function PageHead({ title, titleId, note, actions, className }: PageHeadProps) {
  return (
    <header className={cn('flex flex-wrap items-center gap-x-2 gap-y-1', className)}>
      <Heading level={1} id={titleId} className="grow">
        {title}
      </Heading>
      {actions}
      {note !== undefined && <p className="w-full text-balance text-(--color-text-secondary)">{note}</p>}
    </header>
  )
}

interface PageFrameProps extends Omit<PageHeadProps, 'titleId'> {
  children: ReactNode
}

/**
 * The one frame of all pages that scroll as a whole: whoever goes from one to the next finds the title where it was. A list with
 * a panel beside it takes the room that there is instead, and begins with a `PageHead` at the same place.
 */
export function PageFrame({ children, className, ...head }: PageFrameProps) {
  const titleId = useId()
  return (
    <section
      data-page-frame
      aria-labelledby={titleId}
      className={cn('@container mx-auto flex w-full max-w-308 flex-col gap-6 px-8 pt-10 pb-16', className)}
    >
      <PageHead {...head} titleId={titleId} />
      {children}
    </section>
  )
}
