import { onFirstUse } from "../on-first-use"

const names = onFirstUse(() => new Intl.Collator(undefined, { numeric: true, sensitivity: "base" }))

/** The order in which people look for names: "Cut 9" comes before "cut 10", and "Cut" is the same as "cut". */
export const byName = (a: string, b: string): number => names().compare(a, b)
