/*
 * Runs the export job it was started with and posts one answer to its parent; a failed job is an
 * answer, too.
 */
import { parentPort, workerData } from 'node:worker_threads'
import { failureOf, type ThreadFailure } from '../thread-failure.ts'
import { type ExportJob, type ExportResult, runExportJob } from './export-job.ts'

export type ExportAnswer = ({ ok: true } & ExportResult) | ThreadFailure

const answer: ExportAnswer = await runExportJob(workerData as ExportJob).then(
  (result) => ({ ok: true, ...result }),
  failureOf,
)
parentPort?.postMessage(answer)
