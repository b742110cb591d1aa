/*
 * Lays out a titled group of settings as a section that links and scripts can find by its id. The
 * title names both the section and the inner group around the children, and the description is
 * tied to the section for assistive technology.
 */
import type { ReactNode } from 'react'
import { Heading, VisuallyHidden } from '../../../kit/index.ts'
import { cn } from '../../../shell/index.ts'

interface SettingsGroupProps {
  /** Also the id of the element, so that a link can lead to the group. */
  id: string
  title: string
  description?: ReactNode
  actions?: ReactNode
  /** Keeps the heading for assistive technology alone, where the group's only row repeats it. */
  hideHeading?: boolean
  children: ReactNode
  className?: string
}

export function SettingsGroup({
  id,
  title,
  description,
  actions,
  hideHeading = false,
  children,
  className,
}: SettingsGroupProps) {
  // Both ids derive from the id prop, so that must be unique in the document.
  const titleId = `${id}-settings-group-title`
  const descriptionId = `${id}-settings-group-description`
  // A hidden heading drops its description, and aria-describedby goes with it, so it never points
  // at an element that isn't there.
  const hasDescription = description !== undefined && !hideHeading
  // The actions are part of this block, so hideHeading hides them from view as well.
  const heading = (
    <div className="flex items-start justify-between gap-x-6 gap-y-2 @max-[520px]:flex-col @min-[900px]:flex-col @min-[900px]:justify-start @min-[900px]:[&>button]:-ms-2.5">
      <div>
        <Heading level={3} accessibilityLevel={2} id={titleId}>
          {title}
        </Heading>
        {hasDescription && (
          <p id={descriptionId} className="text-pretty text-(--color-text-secondary)">
            {description}
          </p>
        )}
      </div>
      {actions}
    </div>
  )
  // tabIndex -1 lets the section receive focus from a link or script without becoming a Tab stop.
  return (
    <section
      id={id}
      data-settings-section={id}
      data-settings-group={id}
      tabIndex={-1}
      aria-labelledby={titleId}
      aria-describedby={hasDescription ? descriptionId : undefined}
      className={cn(
        'grid scroll-mt-8 gap-x-12 gap-y-2 @min-[900px]:grid-cols-[minmax(0,15rem)_minmax(0,1fr)]',
        className,
      )}
    >
      {hideHeading ? <VisuallyHidden as="div">{heading}</VisuallyHidden> : heading}
      <div
        role="group"
        aria-labelledby={titleId}
        className={cn('min-w-0', hideHeading ? 'col-span-full' : '@min-[900px]:col-start-2')}
      >
        {children}
      </div>
    </section>
  )
}
