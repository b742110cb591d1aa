/*
 * Opens the editor for the template named by the id, or an empty one for the id that stands for a
 * new template. Both cases share the same two ways out, onOpen and onBack. A stored template is
 * read first, with placeholder lines, an error or a notice that it is gone until there is
 * something to edit.
 */
import { useNavigate } from '@tanstack/react-router'
import { useState } from 'react'
import { Button } from '../../../kit/index.ts'
import { Delayed, ErrorState, GreyLines, StatusMessage, useTranslation } from '../../../shell/index.ts'
import { useTemplate } from '../../../templates/index.ts'
import { NEW_TEMPLATE } from '../search.ts'
import { TemplateEditor } from './template-editor.tsx'

/** One template, or a new one. */
export function TemplatePage({ id }: { id: string }) {
  const navigate = useNavigate()
  const ways = {
    // Keeps the section that is open. Coming from a new template, the history entry is replaced,
    // so going back does not return to the empty form.
    onOpen: (other: string) =>
      void navigate({
        to: '/references',
        search: ({ templateSection }) => ({
          view: 'templates',
          template: other,
          ...(templateSection && { templateSection }),
        }),
        replace: id === NEW_TEMPLATE,
      }),
    onBack: () => void navigate({ to: '/references', search: { view: 'templates' } }),
  }
  return id === NEW_TEMPLATE ? (
    <TemplateEditor template={undefined} {...ways} />
  ) : (
    <StoredTemplate id={id} {...ways} />
  )
}

interface StoredTemplateProps {
  id: string
  onOpen: (id: string) => void
  onBack: () => void
}

function StoredTemplate({ id, ...ways }: StoredTemplateProps) {
  const { t } = useTranslation()
  const { value: template, error, refresh } = useTemplate(id)
  /** What the author is writing stays, even if the template is gone. */
  const [isOpen, setOpen] = useState(false)
  // Set while rendering, which React allows for a component's own state. The check for isOpen
  // keeps it from looping.
  if (template && !isOpen) setOpen(true)
  // Undefined means not read yet, null means deleted. A template deleted while open still goes to
  // the editor, as null; one that was never open gets the notice below.
  if (template !== undefined && (template || isOpen)) return <TemplateEditor template={template} {...ways} />
  return (
    <div className="px-8 pt-10">
      {template === null ? (
        <StatusMessage
          tone="error"
          action={<Button size="sm" label={t('templates.list.title')} onClick={ways.onBack} />}
        >
          {t('templates.gone')}
        </StatusMessage>
      ) : error === undefined ? (
        <Delayed>
          <GreyLines className="w-160 max-w-full" />
        </Delayed>
      ) : (
        <ErrorState retry={refresh}>{t('templates.list.failed')}</ErrorState>
      )}
    </div>
  )
}
