import { createReadStream } from "node:fs"
import { readFile, stat } from "node:fs/promises"
import { extname } from "node:path"
import { fileURLToPath } from "node:url"
import type { SchemeAnswer, SchemeRequest } from "../shell"

const TYPES: Record<string, string> = {
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".map": "application/json",
  ".json": "application/json",
  ".wasm": "application/wasm",
  ".woff2": "font/woff2",
  ".svg": "image/svg+xml",
  ".png": "image/png",
}

const COMMON = { "cache-control": "no-cache", "referrer-policy": "no-referrer" }

/** A file that is named after what it holds never changes: the browser has it from the last start, and asks for nothing. */
const LASTS = { ...COMMON, "cache-control": "max-age=31536000, immutable" }
const IS_NAMED_BY_HASH = /-[A-Z0-9]{8}\.\w+$/

/** Answers with one of the files that the app's page is built of. */
export async function answerPageFile({ address, headers }: SchemeRequest): Promise<SchemeAnswer> {
  const path = fileURLToPath(address)
  const type = extname(path)
  if (type === ".html") {
    return {
      status: 200,
      headers: { ...COMMON, "content-type": "text/html; charset=utf-8" },
      body: await readFile(path, "utf8"),
    }
  }
  const { size, mtimeMs } = await stat(path)
  const etag = `"${size}-${mtimeMs}"`
  // An unchanged script is not sent again, so the browser keeps the code that it compiled from it.
  if (headers["if-none-match"] === etag) return { status: 304, headers: { ...COMMON, etag }, body: null }
  return {
    status: 200,
    headers: {
      ...(IS_NAMED_BY_HASH.test(path) ? LASTS : COMMON),
      etag,
      "content-type": TYPES[type] ?? "application/octet-stream",
      "content-length": String(size),
    },
    body: createReadStream(path),
  }
}
