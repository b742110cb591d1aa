/*
 * Draws two settings rows about the author's memories: a switch that stores whether they are used,
 * and a summary of how much is kept with a button to manage it. The switch reads and patches the
 * app preferences, while the summary is read separately from quillVane, so either row works
 * without the other. The manager dialog is opened by local state and closes itself through the
 * callback it is given.
 */
import { useState } from 'react'
import { CONTEXT_MEMORY_BUDGETS } from '../../../../shared/story/index.ts'
import { Button, Switch } from '../../../kit/index.ts'
import { quillVane, useAppPreferencesStore, useRead, useTranslation } from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { UserMemoryManager } from './memory-manager.tsx'
import { sentences } from './sentences.ts'

/** What the assistant keeps in mind of the author, whatever they write. */
export function UserMemorySettings() {
  const { t, lang } = useTranslation()
  const { preferences, patch } = useAppPreferencesStore()
  const { value: summary, error } = useRead('user-memory-summary', () => quillVane.getUserMemorySummary(), {
    shows: ['memories'],
  })
  // The manager is mounted only while this is true, so its own state starts afresh at each
  // opening.
  const [isManaging, setManaging] = useState(false)
  const isOn = preferences.globalMemoryEnabled
  // Stays undefined until a summary has arrived, which makes the row fall back to the loading
  // text; an error takes precedence over both. Figures follow the chosen language, so 1200 used
  // characters read 1,200 in en-US.
  const counted =
    summary &&
    t('settings.aiMemory.countSummary', {
      count: summary.count.toLocaleString(lang),
      used: summary.usedChars.toLocaleString(lang),
      max: CONTEXT_MEMORY_BUDGETS.user.maxContextChars.toLocaleString(lang),
    })
  return (
    <>
      <SettingsRow
        label={t('settings.aiMemory.toggleLabel')}
        description={sentences(
          t('settings.aiMemory.privacyDescription'),
          t(isOn ? 'settings.aiMemory.enabledDescription' : 'settings.aiMemory.disabledDescription'),
        )}
        control={
          <Switch
            label={t('settings.aiMemory.toggleLabel')}
            isLabelHidden
            value={isOn}
            onChange={(globalMemoryEnabled) => void patch({ globalMemoryEnabled })}
          />
        }
      />
      <SettingsRow
        label={t('settings.aiMemory.manageTitle')}
        description={
          <span className="tabular-nums">
            {error === undefined
              ? (counted ?? t('settings.aiMemory.summaryLoading'))
              : t('settings.aiMemory.summaryUnavailable')}
          </span>
        }
        control={
          <div>
            <Button
              variant="secondary"
              label={t('settings.aiMemory.manage')}
              onClick={() => setManaging(true)}
            />
          </div>
        }
      />
      {isManaging && <UserMemoryManager onClose={() => setManaging(false)} />}
    </>
  )
}
