import { type Accessor, createMemo, createSignal, type Signal } from "solid-js"

/** A place in a list that goes on showing the same thing while the records for it come anew. */
export interface Slot<Item> {
  item: Accessor<Item>
}

/** Keeps a slot for each key, so that what is drawn for it stays. Of equal keys each counts by itself. */
export function createSlots<Item>(items: Accessor<readonly Item[]>, keyOf: (item: Item) => string) {
  let known = new Map<string, { slot: Slot<Item>; set: Signal<Item>[1] }>()
  return createMemo<Slot<Item>[]>(
    () => {
      const next: typeof known = new Map()
      for (const item of items()) {
        let key = keyOf(item)
        while (next.has(key)) key += "~"
        const last = known.get(key)
        if (last) last.set(() => item)
        next.set(key, last ?? makeSlot(item))
      }
      known = next
      return Array.from(next.values(), ({ slot }) => slot)
    },
    [],
    { equals: (a, b) => a.length === b.length && a.every((slot, i) => slot === b[i]) },
  )
}

function makeSlot<Item>(first: Item) {
  const [item, set] = createSignal(first)
  return { slot: { item }, set }
}
