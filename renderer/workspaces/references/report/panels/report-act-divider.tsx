import { useTranslation } from '../../../../shell/index.ts'
import { REPORT_ACTS, type ReportAct } from '../structure/report-structure.ts'

/** Where the next question begins. Who reads by ear has it in the contents. */
export function ReportActDivider({ act }: { act: ReportAct['key'] }) {
  const { t } = useTranslation()
  const { numeral } = REPORT_ACTS.find(({ key }) => key === act)!
  return (
    <p className="report-act" aria-hidden="true">
      <span>{numeral}</span>
      {t(`reportReader.act.${act}`)}
    </p>
  )
}
