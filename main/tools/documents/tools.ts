import type { ToolFactories, ToolFactory } from '../catalogue/tool.ts'
import { findDocuments } from './find.ts'
import { readDocument } from './read.ts'
import { editDocument, replaceDocument } from './write.ts'

/** Outside of a novel there are no documents. */
const inNovels =
  (factory: ToolFactory): ToolFactory =>
  (scope) =>
    scope.scopeType === 'project' ? factory(scope) : null

export const documentTools: ToolFactories = {
  find_documents: inNovels(findDocuments),
  read_document: inNovels(readDocument),
  replace_document: inNovels(replaceDocument),
  edit_document: inNovels(editDocument),
}
