import { parseArgs } from 'node:util'

export interface StartOptions {
  /** The profile folder, in place of the usual one. */
  dataFolder: string | undefined
  /** Runs without a display. */
  isHeadless: boolean
  /** Opens a DevTools port, for tests and scripts; 0 takes any free one. */
  devtoolsPort: number | undefined
}

/** Reads the command line; what it does not know, such as a link, is left to others. */
export function readStartOptions(args: readonly string[]): StartOptions {
  const { values } = parseArgs({
    args: [...args],
    strict: false,
    allowPositionals: true,
    options: {
      'data-dir': { type: 'string' },
      headless: { type: 'boolean' },
      'devtools-port': { type: 'string' },
    },
  })
  const port = values['devtools-port']
  if (port !== undefined && !/^\d{1,5}$/.test(String(port))) {
    throw new Error('--devtools-port wants a number: 0 for any free port')
  }
  const dataFolder = values['data-dir']
  // Left empty it would name the folder that the program was started in, and otherwise the next option.
  if (dataFolder !== undefined && (typeof dataFolder !== 'string' || !/^[^-]/.test(dataFolder))) {
    throw new Error('--data-dir wants a folder')
  }
  return {
    dataFolder,
    isHeadless: values.headless === true,
    devtoolsPort: port === undefined ? undefined : Number(port),
  }
}
