import type { ToolItem } from '../../../shared/assistant/turn/index.ts'
import { useTranslation } from '../../shell/index.ts'
import { toolFailureKey } from './failures.ts'
import { hasFailed } from './result.ts'
import { ToolDisclosure } from './tool-disclosure.tsx'

/** The card of every tool that has none of its own. It never shows a raw result. */
export function GenericToolRenderer({ item }: { item: ToolItem }) {
  const { t } = useTranslation()
  const isFailed = hasFailed(item)
  return (
    <ToolDisclosure item={item} hasFailed={isFailed}>
      {isFailed && <p className="mt-1 ps-5 text-(--color-text-secondary)">{t(toolFailureKey(item))}</p>}
    </ToolDisclosure>
  )
}
