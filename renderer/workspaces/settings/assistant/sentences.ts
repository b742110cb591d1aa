/** One after the other. A full-width stop brings its own space along. */
export const sentences = (...said: string[]): string => said.join(' ').replaceAll('。 ', '。')
