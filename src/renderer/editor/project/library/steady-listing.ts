import type { Library } from "../../../../shared/media/library"

/** Keeps the objects of what is still the same, so that a new listing redraws only what changed. */
export function steadyListing(before: Library | null, now: Library): Library {
  if (!before) return now
  return {
    ...now,
    assets: steady(before.assets, now.assets, ({ path }) => path),
    bins: steady(before.bins, now.bins, ({ id }) => id),
  }
}

export function steady<Item>(before: readonly Item[], now: readonly Item[], keyOf: (item: Item) => string): Item[] {
  const known = new Map(before.map((item) => [keyOf(item), item]))
  return now.map((item) => {
    const old = known.get(keyOf(item))
    return old !== undefined && old !== item && JSON.stringify(old) === JSON.stringify(item) ? old : item
  })
}
