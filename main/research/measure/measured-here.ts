import { type MeasureJob, runMeasureJob } from './measure-worker.ts'

/** In the place of `measure-in-thread.ts` for tests: threads run built programs. */
export async function measureReport(job: MeasureJob) {
  const answer = runMeasureJob(job)
  if (answer.ok) return answer.report
  if ('mismatch' in answer) return answer
  throw new Error(answer.error)
}
