/*
 * Draws two settings rows: a switch for showing context usage and a number field for how many
 * conversations are kept. A new limit is first weighed against the existing sessions. If lowering
 * it would cost some, the limit waits in local state until a dialog is confirmed; otherwise it is
 * patched into the preferences at once.
 */
import { useState } from 'react'
import { AI_SESSION_LIMIT_MAX, AI_SESSION_LIMIT_MIN } from '../../../../shared/preferences/limits.ts'
import { NumberInput, Switch } from '../../../kit/index.ts'
import {
  ConfirmDialog,
  quillVane,
  StatusMessage,
  useAction,
  useAppPreferencesStore,
  useTranslation,
} from '../../../shell/index.ts'
import { SettingsRow } from '../layout/settings-row.tsx'
import { sentences } from './sentences.ts'

/** What the author sees of a conversation's length, and how many conversations are kept. */
export function AiSessionSettings() {
  const { t } = useTranslation()
  const { preferences, patch } = useAppPreferencesStore()
  /** A lower limit, and how many conversations it would cost. */
  const [asked, setAsked] = useState<{ limit: number; count: number }>()

  // The sessions are fetched anew for each change. If that fails, the action ends before anything
  // is patched or asked, and its error is shown below the field.
  const changing = useAction(async (limit: number) => {
    const groups = await quillVane.listAiAssistantSessionGroups()
    const sessions = groups.flatMap((group) => group.sessions)
    // Only unpinned sessions can be lost, so they cap the count. The added one stands for the next
    // conversation: with 12 sessions, 2 of them pinned, and a limit of 10, the count is min(10, 12
    // + 1 - 10) = 3. With 9 sessions it is 0, and nothing needs asking.
    const loose = sessions.filter(({ pinnedAt }) => pinnedAt === null)
    // They go when the next one is begun.
    const count = Math.min(loose.length, sessions.length + 1 - limit)
    // Raising the limit never asks, even if the count is above zero. While a question is open the
    // field shows the asked limit, and the stored one stays untouched.
    if (limit < preferences.aiSessionLimit && count > 0) setAsked({ limit, count })
    else void patch({ aiSessionLimit: limit })
  }, 'common.saveFailed')

  return (
    <>
      <SettingsRow
        label={t('settings.aiSession.showContextUsage')}
        description={t('settings.aiSession.showContextUsageDescription')}
        control={
          <Switch
            label={t('settings.aiSession.showContextUsage')}
            isLabelHidden
            value={preferences.showContextUsage}
            onChange={(showContextUsage) => void patch({ showContextUsage })}
          />
        }
      />
      <SettingsRow
        label={t('settings.aiSession.title')}
        description={sentences(
          t('settings.aiSession.description'),
          t('settings.aiSession.rangeHint', {
            min: AI_SESSION_LIMIT_MIN,
            max: AI_SESSION_LIMIT_MAX,
          }),
        )}
        control={
          <NumberInput
            label={t('settings.aiSession.title')}
            isLabelHidden
            isIntegerOnly
            isWheelEnabled={false}
            width={120}
            min={AI_SESSION_LIMIT_MIN}
            max={AI_SESSION_LIMIT_MAX}
            value={asked?.limit ?? preferences.aiSessionLimit}
            onChange={(limit) => {
              // The field can report null instead of a number; that is passed over and the stored
              // limit remains.
              if (limit !== null) void changing.run(limit)
            }}
          />
        }
      />
      {changing.error && <StatusMessage tone="error">{changing.error}</StatusMessage>}
      {asked && (
        <ConfirmDialog
          open
          title={t('settings.aiSession.lowerQuestion', { limit: asked.limit })}
          description={t('settings.aiSession.lowerConsequence', { count: asked.count })}
          confirmLabel={t('settings.aiSession.lowerConfirm')}
          cancelLabel={t('common.cancel')}
          onConfirm={() => {
            // Clearing the question closes the dialog and lets the field show the stored
            // preference again; cancelling does the same without the patch.
            void patch({ aiSessionLimit: asked.limit })
            setAsked(undefined)
          }}
          onCancel={() => setAsked(undefined)}
        />
      )}
    </>
  )
}
