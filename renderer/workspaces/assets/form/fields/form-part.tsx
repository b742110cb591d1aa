/*
 * Groups form fields in a section, with a heading and beside it an icon button that carries the
 * hint as its label.
 */
import type { ReactNode } from 'react'
import { Button, Icon } from '../../../../kit/index.ts'

interface FormPartProps {
  title: string
  /** What it is good for, one press away. */
  hint: string
  children: ReactNode
}

/** Several fields under one label. */
export function FormPart({ title, hint, children }: FormPartProps) {
  // The title is used twice: as visible heading and as the section's accessible name, which makes
  // it a named region for screen readers.
  return (
    <section aria-label={title} className="flex flex-col gap-1.5">
      <div className="flex items-center">
        <h3 className="text-(length:--text-body-size)/(--text-body-leading) font-medium">{title}</h3>
        <Button
          variant="ghost"
          size="sm"
          isIconOnly
          icon={<Icon icon="info" size="sm" color="inherit" />}
          label={hint}
          className="-my-1 -ms-0.5"
        />
      </div>
      {children}
    </section>
  )
}
