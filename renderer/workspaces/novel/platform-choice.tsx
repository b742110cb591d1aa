/*
 * Lets the author pick an export preset and lists the given notices beneath the selector. The
 * caller holds the choice: a pick goes out through onChange and shows here once it comes back as
 * value.
 */
import { useId } from 'react'
import {
  EXPORT_PRESET_IDS,
  type ExportPresetId,
  type PlatformExportPlan,
} from '../../../shared/novel/index.ts'
import { Text } from '../../kit/index.ts'
import { Selector, useTranslation } from '../../shell/index.ts'

interface PlatformChoiceProps {
  value: ExportPresetId
  /** What the author must know before the text goes there. */
  notices: Iterable<PlatformExportPlan['notices'][number]>
  isDisabled?: boolean
  /**
   * Gets a known preset only: a pick that is not found in EXPORT_PRESET_IDS is replaced by the
   * current value.
   */
  onChange: (platform: ExportPresetId) => void
}

export function PlatformChoice({ value, notices, isDisabled, onChange }: PlatformChoiceProps) {
  const { t } = useTranslation()
  // Ties the notices to the selector as its description, so that a screen reader can read them
  // with it.
  const noticesId = useId()
  return (
    <div>
      <Selector
        label={t('novel.export.platform')}
        aria-describedby={noticesId}
        width="100%"
        value={value}
        options={EXPORT_PRESET_IDS.map((id) => ({ value: id, label: t(`novel.export.platform.${id}`) }))}
        isDisabled={isDisabled}
        onChange={(chosen) => onChange(EXPORT_PRESET_IDS.find((known) => known === chosen) ?? value)}
      />
      <div id={noticesId}>
        {[...notices].map((notice) => (
          <Text key={notice} type="supporting" as="p" className="mt-1.5">
            {t(`novel.export.notice.${notice}`)}
          </Text>
        ))}
      </div>
    </div>
  )
}
