/** Three numbers, as every published version has them. */
const RELEASE = /^(?:0|[1-9]\d*)(?:\.(?:0|[1-9]\d*)){2}$/
export const isReleaseVersion = (version: string): boolean => version.length <= 64 && RELEASE.test(version)

/** Below 0 when `one` is the older of two versions. */
export const compareVersions: (one: string, other: string) => number = new Intl.Collator('en', {
  numeric: true,
}).compare
