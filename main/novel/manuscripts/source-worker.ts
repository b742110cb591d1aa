import { parentPort, workerData } from 'node:worker_threads'
import { ReferenceImportError } from './limits.ts'
import { parseReferenceDocument, type ReferenceJob } from './reference-document.ts'

/** The thread that reads one reference book and answers once. */
try {
  const document = await parseReferenceDocument(workerData as ReferenceJob)
  parentPort?.postMessage({ ok: true, document })
} catch (error) {
  const code = error instanceof ReferenceImportError ? error.code : 'invalid_document'
  parentPort?.postMessage({ ok: false, code })
}
