/*
 * Offers a checkbox for each target in `SKILL_TARGET_KEYS` and leaves the selection to the parent.
 * An empty selection shows an error at once but is still reported; refusing it is up to the forms
 * that use these fields.
 */
import type { SkillAgent } from '../../../../shared/skills/index.ts'
import { CheckboxInput } from '../../../kit/index.ts'
import { StatusMessage, TOUR_TARGETS, useTranslation } from '../../../shell/index.ts'
import { SKILL_TARGET_KEYS } from '../../../skills/index.ts'

interface TargetFieldsProps {
  targets: readonly SkillAgent[]
  /**
   * Gets the whole selection as a new array, in order of ticking: `writing` with `general` ticked
   * becomes `writing, general`, and unticking `writing` then leaves `general`.
   */
  onChange: (targets: SkillAgent[]) => void
}

/** In which conversations a skill is to work. */
export function TargetFields({ targets, onChange }: TargetFieldsProps) {
  const { t } = useTranslation()
  return (
    <fieldset
      data-tour={TOUR_TARGETS.skillFieldTargets}
      className="m-0 flex min-w-0 flex-col gap-2 border-0 p-0"
    >
      <legend className="mb-2 p-0 font-medium">{t('settings.skills.editor.targets')}</legend>
      <div className="flex flex-wrap gap-x-5 gap-y-2">
        {SKILL_TARGET_KEYS.map(([agent, labelKey]) => (
          <CheckboxInput
            key={agent}
            label={t(labelKey)}
            value={targets.includes(agent)}
            onChange={(isChosen) =>
              onChange(isChosen ? [...targets, agent] : targets.filter((chosen) => chosen !== agent))
            }
          />
        ))}
      </div>
      {targets.length === 0 && (
        <StatusMessage tone="error">{t('settings.skills.editor.errorTargets')}</StatusMessage>
      )}
    </fieldset>
  )
}
