/*
 * Puts together the tools that find, read and change documents, under their tool names.
 */
import type { ToolFactories } from '../catalogue/tool.ts'
import { loadDocumentFamilies } from './families.ts'
import { findDocuments } from './find.ts'
import { readDocument } from './read.ts'
import { editDocument, replaceDocument } from './write.ts'

/** With every document that a subject has registered. */
export async function loadDocumentTools(): Promise<ToolFactories> {
  // Comes first, because the tools look up a family by its kind.
  await loadDocumentFamilies()
  return {
    find_documents: findDocuments,
    read_document: readDocument,
    replace_document: replaceDocument,
    edit_document: editDocument,
  }
}
