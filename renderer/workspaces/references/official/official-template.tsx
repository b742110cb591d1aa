import { ArrowLeft, Copy } from 'lucide-react'
import { useState } from 'react'
import type { OfficialTemplateDetail } from '../../../../shared/templates/index.ts'
import { Button, Heading } from '../../../kit/index.ts'
import {
  Delayed,
  ErrorState,
  GreyLines,
  quillVane,
  requireSignedInAccount,
  StatusMessage,
  useAction,
  useRead,
  useTranslation,
} from '../../../shell/index.ts'
import { TemplateReading, TemplateText } from '../../../templates/index.ts'

interface OfficialTemplateProps {
  id: string
  onBack: () => void
  /** Of the author's own copy. */
  onCopied: (id: string) => void
}

/** A template that the program's maker has published, to be read and copied. */
export function OfficialTemplate({ id, onBack, onCopied }: OfficialTemplateProps) {
  const { t } = useTranslation()
  const { value, error, refresh } = useRead(`official-template:${id}`, () =>
    quillVane.getOfficialTemplate({ id }),
  )
  const template = value?.status === 'available' ? value.template : undefined
  return (
    <div className="mx-auto w-full max-w-[784px] px-8 pt-10 pb-8">
      <Button
        variant="ghost"
        size="sm"
        icon={ArrowLeft}
        label={t('official.templates.official')}
        className="-ms-2"
        onClick={onBack}
      />
      {template ? (
        <>
          <Heading level={1} lang={template.language} className="manuscript mt-4">
            <TemplateText text={template.title} parameters={template.structure?.templateParameters} />
          </Heading>
          <p className="mt-1 mb-4 text-(--color-text-secondary)">{template.sourceDisplay}</p>
          <CopyOfficialTemplate id={id} onCopied={onCopied} />
          <OfficialTemplateContents template={template} />
        </>
      ) : value || error !== undefined ? (
        <ErrorState retry={refresh} className="mt-4">
          {t('official.templates.unavailable')}
        </ErrorState>
      ) : (
        <Delayed>
          <GreyLines className="mt-6" />
        </Delayed>
      )}
    </div>
  )
}

export function OfficialTemplateContents({ template }: { template: OfficialTemplateDetail }) {
  const { structure, sections, language } = template
  return (
    <>
      <p lang={language} className="my-4 leading-6 wrap-anywhere select-text">
        <TemplateText
          text={structure?.summary}
          parameters={structure?.templateParameters}
          choices={structure?.choices}
        />
      </p>
      <TemplateReading structure={structure} sections={sections} />
    </>
  )
}

export function CopyOfficialTemplate({ id, onCopied }: Pick<OfficialTemplateProps, 'id' | 'onCopied'>) {
  const { t } = useTranslation()
  /** Pressed again after a failure, it makes the same copy. */
  const [intentId] = useState(() => crypto.randomUUID())
  const copying = useAction(async () => {
    const copy = await quillVane.copyOfficialTemplate({ id, intentId })
    onCopied(copy.id)
  }, 'official.templates.copyFailed')
  return (
    <div className="flex flex-wrap items-center gap-3">
      <Button
        variant="primary"
        icon={Copy}
        label={t('official.templates.copy')}
        isLoading={copying.isPending}
        onClick={() => {
          if (!copying.isPending && requireSignedInAccount()) void copying.run()
        }}
      />
      {copying.error ? (
        <StatusMessage tone="error">{copying.error}</StatusMessage>
      ) : (
        <span className="text-(length:--text-supporting-size) text-(--color-text-secondary)">
          {t('official.templates.readOnly')}
        </span>
      )}
    </div>
  )
}
