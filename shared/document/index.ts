// The layout of a chapter body in its document, read and written without an editor. What editors register
// stands in `nodes.ts`, apart from this door, because the main process never loads an editor.
export { BODY_BINDING, isNodeKind, UnknownNodeKindError } from './kinds.ts'
export { isWhole, mendBody } from './mend-body.ts'
export { bodyOf, type ChapterProjection, nodesOf, readBody, textOfBlock } from './read-body.ts'
export { insertNodes, paragraphOf, parseContent, type SerializedNode } from './write-body.ts'
export { offsetIn, partIn, placeIn, proseOf, type ProsePlace } from './prose-place.ts'
export type {
  ChapterCommitAck,
  ChapterConnectHandshake,
  ChapterDocumentClosed,
  ChapterDocumentEvent,
} from './requests.ts'
