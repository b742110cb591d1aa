import { type PageJob, readPageText } from './page-text.ts'

/** In the place of `page-thread.ts` for tests: threads run built programs. */
export const readPageInThread = (job: PageJob) => readPageText(job)
