import type { ToolItem } from '../../../../shared/assistant/turn/index.ts'
import { parsedRecord } from '../../../../shared/json.ts'
import { GenericToolRenderer } from '../generic-tool.tsx'
import { useNovelLanguage } from '../novel-language.tsx'
import { hasFailed } from '../result.ts'
import { ToolDisclosure } from '../tool-disclosure.tsx'
import { PlanView } from './plan-view.tsx'
import { toldPlan } from './told-plan.ts'

/** The plan that the assistant has read before it writes by it, or a helper of it. */
export function PlanReadRenderer({ item }: { item: ToolItem }) {
  const lang = useNovelLanguage()
  const told = toldPlan(parsedRecord(item.resultPreview))
  if (hasFailed(item) || told.chapters.length === 0) return <GenericToolRenderer item={item} />
  // The model knows them by handles, of which a shortened result has none.
  const plan = {
    ...told,
    chapters: told.chapters.map((chapter, index) => ({ ...chapter, chapterId: String(index) })),
  }
  return (
    <ToolDisclosure item={item}>
      <div className="mt-2 ps-5">
        <PlanView plan={plan} lang={lang} />
      </div>
    </ToolDisclosure>
  )
}
