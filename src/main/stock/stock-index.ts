import { readJson } from "../files/content/json"
import { writeFileAtomic } from "../files/writing/write-file"
import { log } from "../log/log"
import type { StockItem } from "./item"

/** All that the free libraries have shown so far, and how often they may still be asked. */
export interface StockIndex {
  version: 1
  items: Record<string, StockItem>
  /** When a query was last answered, and whether it was. */
  queries: Record<string, { at: number; ok: boolean }>
  /** Calls of a day, in UTC. */
  usage: { day: string; calls: number }
  blockedUntil: number
  commonsBlockedUntil?: number
}

const MAX_ITEMS = 20_000

export const readStockIndex = (path: string) =>
  readJson<StockIndex>(path, { version: 1, items: {}, queries: {}, usage: { day: "", calls: 0 }, blockedUntil: 0 })

export async function saveStockIndex(path: string, index: StockIndex): Promise<void> {
  const entries = Object.entries(index.items)
  if (entries.length > MAX_ITEMS) {
    const newest = entries.sort(([, a], [, b]) => b.seenAt - a.seenAt).slice(0, MAX_ITEMS)
    index.items = Object.fromEntries(newest)
  }
  await writeFileAtomic(path, JSON.stringify(index)).catch((error) => {
    log("warn", `[stock] could not save the index: ${error.message}`)
  })
}
