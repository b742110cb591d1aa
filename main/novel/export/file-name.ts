const MAX_BYTES = 200
const DEVICE = /^(?:con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i

/** The title as a name that every system takes for a file; the ending comes behind it. */
export function sanitizeFileName(title: string): string {
  const allowed = title
    // oxlint-disable-next-line no-control-regex
    .replace(/[\u0000-\u001f\u007f-\u009f\\/:*?"<>|]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(DEVICE, '$&_')
  let name = ''
  for (const character of allowed) {
    if (Buffer.byteLength(name + character) > MAX_BYTES) break
    name += character
  }
  // Windows would take these away and then not find the file.
  return name.replace(/[. ]+$/, '')
}
