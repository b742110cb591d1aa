/*
 * Edits two settings of a novel's checks, the platform and the groups of platform words, and shows
 * its muted hints. Both settings are saved at once through one action, whose answer is kept so
 * that the controls follow before the page has read the novel again. The platform words appear
 * only for a novel whose language is 'zh-CN'.
 */
import { type ReactNode, useState } from 'react'
import {
  type ProjectRecord,
  SUBMISSION_PLATFORMS,
  type UpdateProjectInput,
} from '../../../../../shared/novel/index.ts'
import { Heading } from '../../../../kit/index.ts'
import { quillVane, Selector, StatusMessage, useAction, useTranslation } from '../../../../shell/index.ts'
import { SettingsRow } from '../../../settings/layout/settings-row.tsx'
import { MutedHintsSettings } from '../../../settings/writing/index.ts'
import { BannedLexiconPanel } from './banned-lexicon-panel.tsx'

/** Stands for a novel that goes to no platform in particular. */
const NO_PLATFORM = 'none'

/** What the prose of one novel is checked for: the platform that it goes to, and what that objects to. */
export function NovelChecks({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation()
  // The answer to the last write made here. It is used only while its updatedAt is later than that
  // of the prop: when the page has read the same or a newer version, the prop counts again.
  const [saved, setSaved] = useState<ProjectRecord>()
  // The answer to a write comes before the page has read the novel again.
  const { id, title, language, submissionPlatform, bannedLexiconConfig } =
    saved && saved.updatedAt > project.updatedAt ? saved : project
  // Sends the id and the one setting that changed, so that choosing a platform does not write the
  // word groups as well. Both controls share this action and are disabled together while it runs,
  // which keeps a second change from starting on an old configuration.
  const saving = useAction(
    async (change: Omit<UpdateProjectInput, 'id'>) =>
      setSaved(await quillVane.updateProjectMetadata({ id, ...change })),
    'common.saveFailed',
  )
  return (
    <section aria-labelledby="novel-checks" className="flex flex-col gap-8">
      <header>
        <Heading level={2} accessibilityLevel={1} id="novel-checks">
          {t('novel.settings.nav.checks')}
        </Heading>
        <p className="text-(--color-text-secondary)">{t('novel.settings.checksDescription', { title })}</p>
        {saving.error && <StatusMessage tone="error">{saving.error}</StatusMessage>}
      </header>
      <SettingsRow
        label={t('novel.export.platform')}
        description={t('novel.settings.platformDescription')}
        control={
          <Selector
            label={t('novel.export.platform')}
            isLabelHidden
            width={160}
            isDisabled={saving.isPending}
            value={submissionPlatform ?? NO_PLATFORM}
            options={[
              { value: NO_PLATFORM, label: t('novel.export.platform.generic') },
              ...SUBMISSION_PLATFORMS.map((value) => ({ value, label: t(`novel.export.platform.${value}`) })),
            ]}
            onChange={(value) => {
              // Whatever is not a listed platform, such as NO_PLATFORM, becomes null, which is how
              // a novel without a platform is stored.
              const chosen = SUBMISSION_PLATFORMS.find((known) => known === value) ?? null
              // Picking the platform that is already set writes nothing.
              if (chosen !== submissionPlatform) void saving.run({ submissionPlatform: chosen })
            }}
          />
        }
      />
      {language === 'zh-CN' && (
        <Part id="novel-platform-words" title={t('textLint.platformWords')}>
          <BannedLexiconPanel
            config={bannedLexiconConfig}
            isBusy={saving.isPending}
            onChange={(config) => void saving.run({ bannedLexiconConfig: config })}
          />
        </Part>
      )}
      <Part id="novel-muted-hints" title={t('textLint.muted.title')}>
        <MutedHintsSettings projectId={id} />
      </Part>
    </section>
  )
}

/**
 * The id goes on the heading and names the section through aria-labelledby, so each part on the
 * page needs its own.
 */
function Part({ id, title, children }: { id: string; title: string; children: ReactNode }) {
  return (
    <section aria-labelledby={id}>
      <Heading level={3} accessibilityLevel={2} id={id} className="mb-2">
        {title}
      </Heading>
      {children}
    </section>
  )
}
