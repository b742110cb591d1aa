/**
 * Resolves to the path of the bundled file, not its exports.
 */
export function compile(entry: string): Promise<string>
