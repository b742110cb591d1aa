import { parentPort, workerData } from 'node:worker_threads'
import { type ExportJob, type ExportResult, runExportJob } from './export-job.ts'

export type ExportAnswer = ({ ok: true } & ExportResult) | { ok: false; error: string }

const answer: ExportAnswer = await runExportJob(workerData as ExportJob).then(
  (result) => ({ ok: true, ...result }),
  (error: unknown) => ({ ok: false, error: error instanceof Error ? error.message : String(error) }),
)
parentPort?.postMessage(answer)
