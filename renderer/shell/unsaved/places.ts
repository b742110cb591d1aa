// Two windows may write in the same form. Whoever finds words of another one under its key keeps theirs in a place beside it.

export const placeBeside = (key: string): string => `${key} @${crypto.randomUUID()}`

export const keyOf = (place: string): string => place.replace(/ @[\da-f-]{36}$/, '')
