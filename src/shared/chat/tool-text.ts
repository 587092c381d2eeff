import { isRecord } from "../is-record"
import { beginningOf } from "../text/beginning"
import type { ToolImage } from "./transcript"

// What a chat shows of a tool call: a name, one line about what went in, and what came out of it.

const DETAIL_MAX = 2048
const LINE_MAX = 160
/** In characters of base64. */
const IMAGE_MAX = 12 * 2 ** 20
const IMAGES_MAX = 8

/** The fields of an input that say most, the most telling first. */
const TELLING_FIELDS = [
  ...["command", "cmd", "file_path", "filePath", "path", "pattern", "query", "url", "prompt", "description"],
  "projectId",
]

/** A tool's name without the prefix that says which server it came from. */
export function toolTitle(name: string): string {
  return /^mcp__[^_]+(?:_[^_]+)*__([\s\S]+)$/.exec(name)?.[1] ?? name
}

/** One line about a tool's input. */
export function summarizeInput(input: unknown): string | undefined {
  if (input === undefined || input === null) return undefined
  if (typeof input !== "object") return firstLine(String(input))
  for (const field of TELLING_FIELDS) {
    const value = isRecord(input) ? input[field] : undefined
    if (typeof value === "string" && value.trim()) return firstLine(value)
  }
  try {
    return firstLine(JSON.stringify(input))
  } catch {
    return undefined
  }
}

export function truncateDetail(text: string): string {
  return text.length > DETAIL_MAX ? `${beginningOf(text, DETAIL_MAX)}…` : text
}

/** A text cut to so many characters, the last of which then says that more followed. */
export function shorten(text: string, max: number): string {
  return text.length > max ? `${beginningOf(text, max - 1)}…` : text
}

/** The text and the pictures of a tool's result. What is left out still shows, by its kind in brackets. */
export function collectResult(parts: unknown): { output?: string; images?: ToolImage[] } {
  const lines: string[] = []
  const images: ToolImage[] = []
  for (const part of Array.isArray(parts) ? parts.filter(isRecord) : []) {
    const image = part.type === "image" ? imageOf(part) : undefined
    if (part.type === "text") lines.push(String(part.text ?? ""))
    else if (image && image.data.length <= IMAGE_MAX && images.length < IMAGES_MAX) images.push(image)
    else lines.push(`[${part.type}]`)
  }
  const output = truncateDetail(lines.join("\n").trim())
  return { ...(output && { output }), ...(images.length > 0 && { images }) }
}

function imageOf(part: Record<string, unknown>): ToolImage | undefined {
  const { source } = part
  if (isRecord(source) && source.type === "base64" && typeof source.data === "string") {
    return { mediaType: String(source.media_type), data: source.data }
  }
  if (typeof part.data !== "string") return undefined
  return { mediaType: String(part.mimeType ?? part.mediaType ?? "image/png"), data: part.data }
}

function firstLine(text: string): string {
  return shorten(text.trimStart().split("\n", 1)[0]!, LINE_MAX)
}
