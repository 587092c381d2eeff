// The words of a narrated film: Markdown in which each paragraph is a beat that is read on its own. What goes for all of
// them may stand in front, as YAML between two lines of three hyphens.

import { dump, load } from "js-yaml"
import { isRecord } from "../is-record"

export interface ScriptMeta {
  /** The scene that the narration is for, by its id or its name. */
  scene?: string
  /** Names an engine and its voice, such as "kokoro:af_heart". */
  voice?: string
  language?: string
  /** The length that is aimed for, in seconds. */
  target?: number
  /** From a word as it is written to what the voice says in its place. */
  pronounce?: Record<string, string>
}

/** Lines are counted from 0 in the whole file. */
export interface Beat {
  index: number
  text: string
  /** On what is to be seen; never read. */
  notes: string[]
  line: number
  endLine: number
}

export interface ParsedScript {
  meta: ScriptMeta
  body: string
  bodyLine: number
  beats: Beat[]
  /** Why the front matter can't be read. */
  error?: string
}

/** Some programs begin a file with a byte order mark. */
const FENCE = /^\uFEFF?---\s*$/

/** As in Markdown: "#1 is Lisbon" is a sentence. */
export const isHeading = (line: string) => /^\s*#+(\s|$)/.test(line)

const isRuled = (line: string) => /^([-*_])(\s*\1){2,}$/.test(line)

export const hasFrontMatter = (text: string) => parseScript(text).bodyLine > 0

/** Reads whatever the file holds: a mistake in front costs no beat. */
export function parseScript(text: string): ParsedScript {
  const lines = text.split(/\r\n?|\n/)
  const end = FENCE.test(lines[0]!) ? lines.findIndex((line, i) => i > 0 && FENCE.test(line)) : -1
  const front = end > 0 ? readMeta(lines.slice(1, end).join("\n")) : undefined
  const bodyLine = front ? end + 1 : 0
  const body = lines.slice(bodyLine)
  return { meta: {}, ...front, body: body.join("\n"), bodyLine, beats: beatsIn(body, bodyLine) }
}

/** Other programs have fields of their own here. A sentence can have a colon, too, but begins with a capital. */
const FIELD = /^\s*[a-z][\w-]*\s*:/

/** Nothing for a passage between two ruled lines, which is to be read. */
function readMeta(yaml: string): Pick<ParsedScript, "meta" | "error"> | undefined {
  const first = yaml.split("\n").find((line) => /^\s*[^\s#]/.test(line))
  if (first !== undefined && !FIELD.test(first)) return undefined
  try {
    return { meta: cleanMeta(yaml.trim() ? load(yaml) : {}) }
  } catch (error) {
    const reason = (error as Error).message.split("\n")[0]
    return { meta: {}, error: `The front matter is not valid YAML: ${reason}` }
  }
}

/** Takes anything that a person or an agent wrote; what can't be used drops out. */
function cleanMeta(raw: unknown): ScriptMeta {
  const { scene, voice, language, target, pronounce } = isRecord(raw) ? raw : {}
  const text = (value: unknown) => (typeof value === "string" && value !== "" ? value : undefined)
  const seconds = typeof target === "string" && target.trim() ? Number(target) : target
  const isLength = typeof seconds === "number" && Number.isFinite(seconds) && seconds > 0
  const respellings = Object.entries(isRecord(pronounce) ? pronounce : {}).filter(
    (entry): entry is [string, string] => typeof entry[1] === "string" && entry[1].trim() !== "",
  )
  const meta = {
    scene: text(scene),
    voice: text(voice),
    language: text(language),
    target: isLength ? seconds : undefined,
    pronounce: respellings.length > 0 ? Object.fromEntries(respellings) : undefined,
  }
  return Object.fromEntries(Object.entries(meta).filter(([, value]) => value !== undefined))
}

/** Blank and ruled lines and headings end a paragraph. One without a word is none to read. */
function beatsIn(body: readonly string[], bodyLine: number): Beat[] {
  const beats: Beat[] = []
  let [read, notes]: [string[], string[]] = [[], []]
  let line = 0
  const flush = (end: number) => {
    const text = read.join(" ").replace(/\s+/g, " ")
    if (/[\p{L}\p{N}]/u.test(text)) beats.push({ index: beats.length, text, notes, line, endLine: bodyLine + end - 1 })
    ;[read, notes] = [[], []]
  }
  for (const [i, written] of body.entries()) {
    const words = written.trim()
    if (words === "" || isHeading(words) || isRuled(words)) {
      flush(i)
      continue
    }
    if (read.length + notes.length === 0) line = bodyLine + i
    if (words.startsWith(">")) notes.push(words.replace(/^> ?/, "").trim())
    else read.push(words)
  }
  flush(body.length)
  return beats
}

/** A whole file of these. */
export function composeScript(meta: ScriptMeta, body: string): string {
  const text = `${body.replace(/^(?:[^\S\n]*\n)+/, "").trimEnd()}\n`
  const clean = cleanMeta(meta)
  if (Object.keys(clean).length === 0) return text
  return `---\n${dump(clean).trimEnd()}\n---\n\n${text}`
}
