/** How long the trash keeps a chapter or a volume. */
export const RETENTION_MS = 30 * 86_400_000
