// Books that are read on the web, page by page.
export { listLostPages } from './acquisition.ts'
export { forgetReadPage, recordReadPage } from './record-page.ts'
