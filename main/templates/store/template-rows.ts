/*
 * Describes a stored template and turns its row into the shapes that callers work with. One
 * SELECT, with aliases that match the row type, serves several queries, each adding its own WHERE.
 * Sections, structure, provenance and derivation are JSON text in the row and are parsed here,
 * while the content hash is computed from the parsed parts.
 */
import { parsedJson, parsedRecord } from '../../../shared/json.ts'
import type {
  TemplateContent,
  TemplateDerivation,
  TemplateDetail,
  TemplateProvenance,
} from '../../../shared/templates/index.ts'
import { type Connection, digestOf, statement } from '../../runtime/index.ts'

/**
 * A deleted template keeps its row, with an empty title, '[]' as sections, '' as content hash, and
 * null for structure, provenance and derivation.
 */
export interface TemplateRow {
  id: string
  /**
   * Digest of the content and origin first asked for. Later saves leave it alone, so it can differ
   * from what the row holds now.
   */
  creationHash: string
  /**
   * Set by copyTemplate only, so a copy of an official template has none.
   */
  copyInputHash: string | null
  title: string
  sections: string
  structure: string | null
  contentHash: string
  provenance: string | null
  derivedFrom: string | null
  createdAt: number
  updatedAt: number
  deletedAt: number | null
}

/**
 * Has no WHERE and so includes deleted rows; a query that wants live ones must say so.
 */
export const TEMPLATE_ROWS = `
  SELECT id, creation_hash AS creationHash, copy_input_hash AS copyInputHash, title, sections_json AS sections,
    structure_json AS structure, content_hash AS contentHash, provenance_json AS provenance,
    derived_from_json AS derivedFrom, created_at AS createdAt, updated_at AS updatedAt, deleted_at AS deletedAt
  FROM templates`

/**
 * Finds deleted rows too. Callers need them to refuse an intent that was already used, so they
 * check deletedAt themselves.
 */
export const findByIntent = (connection: Connection, intentId: string): TemplateRow | undefined =>
  statement(connection, `${TEMPLATE_ROWS} WHERE creation_intent_id = ?`).get(intentId) as
    | TemplateRow
    | undefined

/** Was checked when it was written. */
export const contentOfRow = ({ title, sections, structure }: TemplateRow): TemplateContent => ({
  title,
  sections: JSON.parse(sections) as TemplateContent['sections'],
  structure: (parsedJson(structure ?? '') ?? null) as TemplateContent['structure'],
})

export const provenanceOfRow = ({ provenance }: TemplateRow): TemplateProvenance | null =>
  provenance === null ? null : (parsedRecord(provenance) as unknown as TemplateProvenance)

/**
 * Also works on a deleted row, whose '[]' still parses, so a caller may build the detail before it
 * looks at deletedAt.
 */
export const detailOfRow = (row: TemplateRow): TemplateDetail => ({
  id: row.id,
  schemaVersion: 1,
  ...contentOfRow(row),
  contentHash: row.contentHash,
  provenance: provenanceOfRow(row),
  derivedFrom:
    row.derivedFrom === null ? null : (parsedRecord(row.derivedFrom) as unknown as TemplateDerivation),
  createdAt: row.createdAt,
  updatedAt: row.updatedAt,
})

/** Says which content this is. Only its three parts count, whatever else the record holds. */
export const hashOfContent = ({ title, sections, structure }: TemplateContent): string =>
  digestOf({ title, sections, structure })
