export { OpenDocumentDrafts } from './open-document-drafts.tsx'
