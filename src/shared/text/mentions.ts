// Skills, library files and texts that people name inside a text: "#brand-captions", "@workspace:logos/mark.png",
// "@notes/brand.md". They stay plain text; agents get each with the place it stands for.

export type MentionKind = "skill" | "asset" | "file"

export interface Mention {
  kind: MentionKind
  /** As written, with its sign. */
  raw: string
  /** Behind the sign. */
  target: string
  start: number
  end: number
}

export interface MentionCandidate {
  kind: MentionKind
  /** What is written behind the sign. */
  insert: string
  /** A few words that tell what it is. */
  detail?: string
}

const BEFORE = String.raw`(?<=^|[\s([{"'${"`"}])`
const BEHIND = String.raw`(?=$|[\s.,;:!?)\]}"'${"`"}])`
const SKILLS = new RegExp(`${BEFORE}#([a-z0-9]+(?:-[a-z0-9]+)*)${BEHIND}`, "g")
const FILES = new RegExp(
  String.raw`${BEFORE}@((?:workspace|shared):[^\s()[\]{}"'${"`"}<>]+|[A-Za-z0-9_][A-Za-z0-9_./-]*\.md)${BEHIND}`,
  "g",
)
const TYPED = new RegExp(`${BEFORE}([#@])([A-Za-z0-9_./:-]*)$`)

/** Every mention of a text, in order. */
export function findMentions(text: string): Mention[] {
  const skills = Array.from(text.matchAll(SKILLS), ({ 1: name = "", index }) => mention("skill", "#", name, index))
  const files = Array.from(text.matchAll(FILES), ({ 1: found = "", index }) => {
    // What ends a sentence doesn't belong to the address before it.
    const target = found.replace(/[.,;:!?]+$/, "")
    return mention(/^(workspace|shared):/.test(target) ? "asset" : "file", "@", target, index)
  })
  return [
    ...skills.filter(({ target }) => /[a-z]/.test(target) && !isColor(target)),
    // A library without a path is none, whose colon was taken off above.
    ...files.filter(({ target }) => target && !/^(workspace|shared)$/.test(target)),
  ].sort((a, b) => a.start - b.start)
}

const mention = (kind: MentionKind, sign: string, target: string, start: number): Mention => ({
  kind,
  raw: sign + target,
  target,
  start,
  end: start + 1 + target.length,
})

const isColor = (name: string) => /^([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/.test(name)

/** The mentions of several texts, each once. */
export function uniqueMentions(...texts: readonly string[]): Mention[] {
  const found = new Map<string, Mention>()
  for (const one of texts.flatMap(findMentions)) if (!found.has(one.raw)) found.set(one.raw, one)
  return [...found.values()]
}

export interface TypedMention {
  sign: "#" | "@"
  query: string
  start: number
}

/** The mention that is being typed at a place of a text. */
export function mentionAt(text: string, caret: number): TypedMention | undefined {
  const before = text.slice(0, caret)
  const [, sign, query = ""] = TYPED.exec(before) ?? []
  if (sign !== "#" && sign !== "@") return undefined
  const start = caret - query.length - 1
  // At the start of a line it is a heading.
  const isHeading = sign === "#" && /(^|\n)[^\S\n]*#+$/.test(before.slice(0, start + 1))
  return isHeading ? undefined : { sign, query, start }
}

/** What can be meant by what is typed so far, likeliest first. */
export function matchCandidates(
  all: readonly MentionCandidate[],
  sign: "#" | "@",
  query: string,
  limit = 8,
): MentionCandidate[] {
  const typed = query.toLowerCase()
  const score = ({ insert }: MentionCandidate) => {
    const text = insert.toLowerCase()
    const name = text.slice(Math.max(text.lastIndexOf("/"), text.lastIndexOf(":")) + 1)
    if (!typed) return 1
    return name.startsWith(typed) || text.startsWith(typed) ? 3 : text.includes(typed) ? 2 : 0
  }
  return all
    .filter((candidate) => (candidate.kind === "skill") === (sign === "#"))
    .map((candidate) => ({ candidate, score: score(candidate) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || a.candidate.insert.localeCompare(b.candidate.insert))
    .slice(0, limit)
    .map(({ candidate }) => candidate)
}

/** Whether a mention reads back as what it was written for: a name with a blank in it ends early. */
export function canBeMentioned({ kind, insert }: Pick<MentionCandidate, "kind" | "insert">): boolean {
  const [found, ...others] = findMentions(`${kind === "skill" ? "#" : "@"}${insert}`)
  return others.length === 0 && found?.kind === kind && found.target === insert
}
