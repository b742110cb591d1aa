// What the assistant keeps in mind beyond one conversation, each with the words of the author that it rests on.
export { advanceMemoryAuthorRevision } from './author-revision.ts'
