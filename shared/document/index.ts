// The layout of a chapter body in its document, read and written without an editor. What editors register
// stands in `nodes.ts`, apart from this door, because the main process never loads an editor.
export { BODY_BINDING, BODY_ROOT, UnknownNodeKindError } from './kinds.ts'
export { isWhole, mendBody } from './mend-body.ts'
export {
  type BodyNode,
  bodyOf,
  type ChapterProjection,
  nodesOf,
  readBody,
  textOfBlock,
  type WordCounter,
} from './read-body.ts'
export { insertNodes, paragraphOf, parseContent, type SerializedNode } from './write-body.ts'
export type {
  ChapterCommitAck,
  ChapterConnectHandshake,
  ChapterDocumentClosed,
  ChapterDocumentEvent,
  ChapterDocumentRequests,
} from './requests.ts'
