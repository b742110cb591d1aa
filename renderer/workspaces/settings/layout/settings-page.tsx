import { type ReactNode, useId } from 'react'
import { Heading } from '../../../kit/index.ts'
import { cn } from '../../../shell/index.ts'

interface SettingsPageProps {
  title: string
  description?: ReactNode
  /** Beside the title. */
  actions?: ReactNode
  children: ReactNode
  className?: string
}

/** A page of settings: those of the application, and those of one novel. */
export function SettingsPage({ title, description, actions, children, className }: SettingsPageProps) {
  const titleId = useId()
  // Used only when there is a description, as aria-describedby must not name a missing element.
  const descriptionId = useId()
  return (
    <section
      data-settings-page="true"
      aria-labelledby={titleId}
      aria-describedby={description === undefined ? undefined : descriptionId}
      className={cn('@container mx-auto flex w-full max-w-205 flex-col gap-8 px-6 pt-11 pb-16', className)}
    >
      <header className="flex flex-wrap items-center gap-x-6 gap-y-3">
        <Heading level={1} id={titleId} className="grow">
          {title}
        </Heading>
        {actions}
        {description !== undefined && (
          <p id={descriptionId} className="w-full max-w-155 text-(--color-text-secondary)">
            {description}
          </p>
        )}
      </header>
      {children}
    </section>
  )
}
