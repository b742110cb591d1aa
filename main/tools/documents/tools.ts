import type { ToolFactories } from '../catalogue/tool.ts'
import { findDocuments } from './find.ts'
import { readDocument } from './read.ts'
import { editDocument, replaceDocument } from './write.ts'

export const documentTools: ToolFactories = {
  find_documents: findDocuments,
  read_document: readDocument,
  replace_document: replaceDocument,
  edit_document: editDocument,
}
