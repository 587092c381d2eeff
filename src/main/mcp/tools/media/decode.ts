import pLimit from "p-limit"

const DECODES_AT_ONCE = 4

/** Decodes for each item, a few at a time, and gives the results in their order. The first failure ends it. */
export async function decodeEach<T, R>(items: readonly T[], decode: (item: T) => Promise<R>): Promise<R[]> {
  const turns = pLimit(DECODES_AT_ONCE)
  try {
    return await Promise.all(items.map((item) => turns(decode, item)))
  } finally {
    turns.clearQueue()
  }
}
