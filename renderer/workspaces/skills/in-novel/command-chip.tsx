import { CopyButton, useTranslation } from '../../../shell/index.ts'

/** What starts a skill, to be put into a message. */
export function CommandChip({ command }: { command: string }) {
  const { t } = useTranslation()
  return (
    <span className="flex shrink-0 items-center gap-1">
      <code className="font-(family-name:--font-family-code) text-(length:--text-supporting-size)">
        /{command}
      </code>
      <CopyButton text={`/${command}`} label={t('novel.settings.skills.commandCopy')} isIconOnly />
    </span>
  )
}
