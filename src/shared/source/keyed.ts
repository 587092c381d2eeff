/**
 * The name in `overrides.json` for one of several keyed elements that a file gives the same key, as two loops over the
 * same list do: `1 (rect in intro)`. The key alone stands for all that have no entry of their own.
 */
export const keyAt = (key: string, place: string): string => `${key} (${place})`
