// Goes through the text of a Word file in a thread of its own and does nothing with it.

import { parentPort, workerData } from 'node:worker_threads'
import { SaxesParser } from 'saxes'
import { readReferenceArchive } from '../../../../main/novel/manuscripts/archive.ts'
import { MANUSCRIPT_LIMITS } from '../../../../main/novel/manuscripts/limits.ts'

const parser = new SaxesParser()
parser.on('opentag', () => {})
parser.on('text', () => {})
const xml = readReferenceArchive(workerData as Uint8Array, MANUSCRIPT_LIMITS).get('word/document.xml')
parser.write(new TextDecoder().decode(xml)).close()
parentPort!.postMessage('read')
