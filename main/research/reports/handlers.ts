/*
 * Connects the requests about reports and their notes with the functions that carry them out. Each
 * request names the schema of its input; what only looks goes through `read`, what changes notes
 * through `write`.
 */
import { z } from 'zod'
import {
  MAX_NOTE_COMMENT,
  MAX_NOTE_QUOTE,
  REPORT_PLACES,
  type ReportRequests,
} from '../../../shared/research/index.ts'
import { answer } from '../../ipc/index.ts'
import { accessTo, type DatabaseAccessor } from '../../runtime/index.ts'
import { deleteReportNote, listReportNotes, saveReportNote } from './notes.ts'
import { getResearchReport } from './reports.ts'

const id = z.uuid()
const offset = z.number().int().min(0)

/**
 * Offsets start at 0 and `end` lies behind `start`: 4 to 9 passes, 4 to 4 doesn't. Unknown keys
 * must be refused, because `saveReportNote` compares whatever is left of the input with the stored
 * note.
 */
const noteInput = z
  .strictObject({
    id: id.optional(),
    reportId: id,
    sectionId: z.enum(REPORT_PLACES),
    start: offset,
    end: offset,
    quote: z.string().min(1).max(MAX_NOTE_QUOTE),
    comment: z.string().max(MAX_NOTE_COMMENT).regex(/\S/),
    before: z.strictObject({ comment: z.string().max(MAX_NOTE_COMMENT) }).optional(),
  })
  .refine(({ start, end }) => start < end) satisfies z.ZodType<ReportRequests['reportNoteSave']['input']>

export function registerReportHandlers(getDatabase: DatabaseAccessor): void {
  const { read, write } = accessTo(getDatabase)
  // Unknown keys are dropped here, not refused as in the note requests.
  answer('deconstructionReport', z.object({ id }), (report) =>
    read((connection) => getResearchReport(connection, report.id)),
  )
  answer('reportNoteList', z.strictObject({ reportId: id }), ({ reportId }) =>
    read((connection) => listReportNotes(connection, reportId)),
  )
  answer('reportNoteSave', noteInput, (note) => write((connection) => saveReportNote(connection, note)))
  answer('reportNoteDelete', z.strictObject({ reportId: id, id }), (note) =>
    write((connection) => deleteReportNote(connection, note)),
  )
}
