import { rename, rm } from "node:fs/promises"
import { basename, join } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { reasonOf } from "../../shared/text/plain-words"
import { within } from "../../shared/within"
import { exists, makeFolder } from "../files/paths"
import { receive } from "../files/writing/receive"
import { removeStaleTemps, tempPath } from "../files/writing/write-file"
import { log } from "../log/log"
import { probe } from "../media/probe"
import { CommonsRefusal, searchCommonsVideo } from "./commons"
import {
  fileName,
  present,
  rank,
  type StockItem,
  type StockKind,
  type StockLicense,
  usableCommercially,
  wordsIn,
} from "./item"
import { destinationOf } from "./library-folder"
import { normalize } from "./openverse-row"
import { readStockIndex, type StockIndex, saveStockIndex } from "./stock-index"
import { requireWhole, requireWholePicture } from "./whole-file"

const OPENVERSE = "https://api.openverse.org/v1/"
const PATHS = { audio: "audio/", image: "images/" }
const SOURCE = { audio: "Openverse", image: "Openverse", video: "Wikimedia Commons" }

const PAGE = 20
const WAIT_MS = 8000
const FETCH_MS = 75_000
const MAX_BYTES = 300 * 1024 * 1024
const FRESH_MS = 30 * 86_400_000
const RETRY_MS = 120_000
/** Just under what the service allows without an account. */
const DAY_LIMIT = 190

export interface StockUses {
  indexFile: string
  userAgent: string
  /** Where the app's makers can be reached, which Wikimedia asks of every client. */
  contact?: string
  fetch?: typeof fetch
  waitMs?: number
}

export interface StockSearch {
  query: string
  kind: StockKind
  license: StockLicense
  limit: number
}

export interface StockDownload {
  id: string
  folder?: string
  /** The folder of the project's library. */
  libraryRoot?: string
  signal?: AbortSignal
}

/**
 * Openly licensed sounds, pictures and videos that need no account. The services are slow and may be asked seldom, so
 * every search is answered from what they have shown so far, and they only ever add to that.
 */
export class Openverse {
  readonly #uses: Required<Omit<StockUses, "contact">> & Pick<StockUses, "contact">
  readonly #running = new Map<string, Promise<void>>()
  #index: Promise<StockIndex> | undefined

  constructor(uses: StockUses) {
    this.#uses = { fetch, waitMs: WAIT_MS, ...uses }
  }

  async search({ query, kind, license, limit }: StockSearch) {
    const words = wordsIn(query)
    if (words.length === 0) {
      throw invalidInput("Pass a query with at least one word, for example rain on a window.")
    }
    const index = await this.#load()
    const key = `${kind}|${words.join(" ")}`
    const last = index.queries[key]
    const isStale = !last || Date.now() - last.at > (last.ok ? FRESH_MS : RETRY_MS)
    const refusal = limited(index, kind)
    if (isStale && !refusal && !this.#running.has(key)) {
      const refresh = this.#refresh(index, key, kind, query).finally(() => this.#running.delete(key))
      this.#running.set(key, refresh)
    }
    let found = matches(index, { query, kind, license })
    const running = this.#running.get(key)
    if (running && found.length === 0) {
      await within(this.#uses.waitMs, running)
      found = matches(index, { query, kind, license })
    }
    const searching = this.#running.has(key)
    const hasFailed = !searching && index.queries[key]?.ok === false
    return {
      results: found.slice(0, limit).map(present),
      total: found.length,
      searching,
      ...(found.length === 0 && { note: noteOn(kind, searching, refusal, hasFailed) }),
    }
  }

  async download({ id, folder, libraryRoot, signal }: StockDownload) {
    const index = await this.#load()
    const item = Object.hasOwn(index.items, id) ? index.items[id]! : undefined
    if (!item) {
      throw new Failure("not-found", `Unknown stock id ${id}. Pass an id returned by media_stock_search.`)
    }
    const destination = destinationOf(folder, libraryRoot, "stock")
    const path = join(destination.folder, fileName(item))
    const answer = { ...present(item), path, libraryPath: destination.libraryPath(path) }
    await makeFolder(destination.folder)
    if (await exists(path)) return { ...answer, reused: true }

    await removeStaleTemps(destination.folder)
    // Some pictures are known by their names only.
    const work = tempPath(path)
    const part = join(work, basename(path))
    try {
      await makeFolder(work)
      await this.#fetchInto(part, item, signal)
      const durationS = await checked(part, item, signal)
      signal?.throwIfAborted()
      await rename(part, path)
      return { ...answer, durationS, reused: false }
    } catch (error) {
      if (signal?.aborted) throw new Failure("canceled", "The download was canceled.")
      if (error instanceof Failure) throw error
      const why = reasonOf(error)
      throw new Failure("unavailable", `The download failed: ${why}. Pick another result.`)
    } finally {
      await rm(work, { recursive: true, force: true }).catch(() => {})
    }
  }

  #load(): Promise<StockIndex> {
    this.#index ??= readStockIndex(this.#uses.indexFile).catch((error) => {
      this.#index = undefined
      throw error
    })
    return this.#index
  }

  async #refresh(index: StockIndex, key: string, kind: StockKind, query: string): Promise<void> {
    let ok = true
    try {
      const items =
        kind === "video" ? await this.#askCommons(index, query) : await this.#askOpenverse(index, kind, query)
      for (const item of items) index.items[item.id] = item
    } catch (error) {
      ok = false
      log("warn", `[stock] ${SOURCE[kind]} search failed: ${(error as Error).message}`)
    }
    index.queries[key] = { at: Date.now(), ok }
    await saveStockIndex(this.#uses.indexFile, index)
  }

  async #askOpenverse(index: StockIndex, kind: "audio" | "image", query: string): Promise<StockItem[]> {
    const day = today()
    // Failed calls count for the service too.
    index.usage = { day, calls: index.usage.day === day ? index.usage.calls + 1 : 1 }
    const address = new URL(PATHS[kind], OPENVERSE)
    address.search = new URLSearchParams({ q: query, page_size: String(PAGE) }).toString()
    const headers = { "User-Agent": this.#uses.userAgent, Accept: "application/json" }
    const reply = await this.#uses.fetch(address, { headers, signal: AbortSignal.timeout(FETCH_MS) })
    if (!reply.ok) {
      await reply.body?.cancel()
      if (reply.status === 429) {
        index.blockedUntil = Date.now() + 1000 * (Number(reply.headers.get("retry-after")) || 3600)
      }
      throw new Error(`HTTP ${reply.status}`)
    }
    const { results } = (await reply.json()) as { results?: unknown }
    if (!Array.isArray(results)) throw new Error("It gave no list of results.")
    const now = Date.now()
    return results.flatMap((row) => normalize(kind, row, now) ?? [])
  }

  async #askCommons(index: StockIndex, query: string): Promise<StockItem[]> {
    const { fetch, userAgent, contact } = this.#uses
    const asked = {
      fetch,
      userAgent: contact ? `${userAgent} (${contact})` : userAgent,
      limit: PAGE,
      timeoutMs: FETCH_MS,
    }
    return searchCommonsVideo(query, asked).catch((error) => {
      if (error instanceof CommonsRefusal && error.status === 429) {
        index.commonsBlockedUntil = Date.now() + 1000 * (error.retryAfterS || 600)
      }
      throw error
    })
  }

  async #fetchInto(path: string, { url }: StockItem, signal?: AbortSignal): Promise<void> {
    const reply = await this.#uses.fetch(url, { headers: { "User-Agent": this.#uses.userAgent }, signal })
    if (!reply.ok || !reply.body) {
      await reply.body?.cancel()
      throw new Failure("unavailable", `The file is no longer available (HTTP ${reply.status}). Pick another result.`)
    }
    const { bytes } = await receive(reply.body, path, { most: MAX_BYTES, signal })
    if (bytes > MAX_BYTES) throw new Failure("unsupported", "The file is over 300 MB. Pick another result.")
  }
}

const today = () => new Date().toISOString().slice(0, 10)

/** Why the service may not be asked now. */
function limited({ blockedUntil, commonsBlockedUntil = 0, usage }: StockIndex, kind: StockKind): string | undefined {
  if (kind === "video") {
    return Date.now() < commonsBlockedUntil ? "Wikimedia Commons asked Pelmor to slow down" : undefined
  }
  if (Date.now() < blockedUntil) return "Openverse's rate limit was reached"
  const isSpent = usage.day === today() && usage.calls >= DAY_LIMIT
  return isSpent ? "Today's anonymous Openverse allowance is used up" : undefined
}

function matches(index: StockIndex, { query, kind, license }: Omit<StockSearch, "limit">): StockItem[] {
  const isPreview = ({ provider }: StockItem) => Number(provider === "freesound")
  return Object.values(index.items)
    .filter((item) => item.kind === kind && (license === "any" || usableCommercially(item.license)))
    .map((item) => ({ item, score: rank(item, query) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || isPreview(a.item) - isPreview(b.item))
    .map(({ item }) => item)
}

function noteOn(kind: StockKind, searching: boolean, refusal: string | undefined, hasFailed: boolean): string {
  const isVideo = kind === "video"
  if (searching) {
    return `${SOURCE[kind]} is still searching. Do something else and call again with the same query in about a minute.`
  }
  if (refusal) {
    const instead = isVideo ? "the user's own footage" : "sfx_list or the user's own files"
    return `${refusal}, and nothing saved locally matches. Use ${instead} instead.`
  }
  if (hasFailed) {
    const instead = isVideo ? "" : " or use sfx_list"
    return `${SOURCE[kind]} did not answer, and nothing saved locally matches. Try again in a few minutes${instead}.`
  }
  return "Nothing matches. Try fewer or more general words."
}

/** Libraries answer with a page of text where a file has gone. Gives the seconds of what plays. */
async function checked(path: string, item: StockItem, signal?: AbortSignal): Promise<number | null> {
  const { kind } = item
  const probed = await probe(path, signal)
  const { tracks, duration = 0, width = 0 } = probed
  const isUsable = kind === "image" ? width > 0 : duration > 0 && tracks.some(({ type }) => type === kind)
  if (!isUsable) {
    throw new Failure("unsupported", `The downloaded file has no usable ${kind}. Pick another result.`)
  }
  if (kind === "image") {
    await requireWholePicture(path, signal)
    return null
  }
  requireWhole(probed, item.durationS)
  return duration
}
