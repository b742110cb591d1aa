import { useNavigate } from '@tanstack/react-router'
import { ArrowLeft } from 'lucide-react'
import { useState } from 'react'
import { Button, Heading } from '../../../kit/index.ts'
import {
  Delayed,
  LoadingState,
  StatusMessage,
  TemplateNovelDialog,
  TemplateProducts,
  TemplateText,
  useTemplate,
  useTranslation,
} from '../../../shell/index.ts'

/** One template: what it gives to a novel, and the way to one. */
export function TemplatePage({ id }: { id: string }) {
  const { t } = useTranslation()
  const navigate = useNavigate()
  const { value: template, error } = useTemplate(id)
  const [isMakingNovel, setIsMakingNovel] = useState(false)
  return (
    <section className="mx-auto flex w-full max-w-[860px] flex-col gap-4 px-8 pt-10 pb-8">
      <Button
        variant="ghost"
        size="sm"
        icon={ArrowLeft}
        label={t('templates.kind')}
        className="-ms-2 self-start"
        onClick={() => void navigate({ to: '/references', search: { view: 'templates' } })}
      />
      {template === undefined && error === undefined && (
        <Delayed>
          <LoadingState>{t('common.loading')}</LoadingState>
        </Delayed>
      )}
      {(template === null || (error !== undefined && !template)) && (
        <StatusMessage tone="error">{t(error ? 'common.error.server' : 'templates.gone')}</StatusMessage>
      )}
      {template?.structure && (
        <>
          <header className="flex items-center gap-2">
            <Heading level={1} className="manuscript grow">
              <TemplateText text={template.title} parameters={template.structure.templateParameters} />
            </Heading>
            <Button
              variant="primary"
              label={t('templates.novel.title')}
              onClick={() => setIsMakingNovel(true)}
            />
          </header>
          <TemplateProducts structure={template.structure} />
        </>
      )}
      {isMakingNovel && <TemplateNovelDialog templateId={id} onClose={() => setIsMakingNovel(false)} />}
    </section>
  )
}
