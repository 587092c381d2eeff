import { ACCENTS } from "./accents"
import type { SoundEntry } from "./entry"
import { HITS } from "./hits"
import { MOVEMENTS } from "./movements"
import { TOUCHES } from "./touches"

/** The built-in sounds, in the order in which they are offered. */
export const CATALOG: readonly SoundEntry[] = [...MOVEMENTS, ...TOUCHES, ...HITS, ...ACCENTS]
