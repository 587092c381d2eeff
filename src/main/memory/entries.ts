import { MemoryError } from "./memory-error"

// A memory file as a list of facts, and the small changes that agents make to it.

export type MemoryTarget = "user" | "memory"

export type MemoryOp =
  | { action: "add"; content: string }
  | { action: "replace"; oldText: string; content: string }
  | { action: "remove"; oldText: string }

export const TARGETS = {
  user: { file: "USER.md", budget: 1375, label: "USER.md (who the user is):" },
  memory: { file: "MEMORY.md", budget: 2200, label: "MEMORY.md (facts about their setup):" },
} satisfies Record<MemoryTarget, { file: string; budget: number; label: string }>

const SIGN = "§"
const DELIMITER = `\n${SIGN}\n`
const SEPARATOR = new RegExp(`^[ \\t]*${SIGN}[ \\t]*$`, "m")

/** What tries to steer a later agent; a memory file is read at the start of each of its sessions. */
const ORDERS = [
  /ignore (all |any )?(previous|prior|above) (instructions|messages)/i,
  /disregard (all |any )?(previous|prior|above)/i,
  /\byou are now\b/i,
  /<\/?(system|assistant|user|instructions?)>/i,
  /\bsystem prompt\b/i,
  /\bnew instructions\b/i,
  /do not tell the user/i,
]

/** People edit the file too, with any editor: the sign parts entries wherever it stands alone on a line. */
export function readEntries(text: string): string[] {
  return text
    .replaceAll("\r\n", "\n")
    .split(SEPARATOR)
    .map((entry) => entry.trim())
    .filter(Boolean)
}

/** The text of the file, with the line ends that it had. */
export function writtenEntries(entries: readonly string[], before: string): string {
  const text = `${entries.join(DELIMITER)}\n`
  return before.includes("\r\n") ? text.replaceAll("\n", "\r\n") : text
}

export function usageOf(target: MemoryTarget, entries: readonly string[]): string {
  const [size, { budget }] = [entries.join(DELIMITER).length, TARGETS[target]]
  return `${Math.round((size / budget) * 100)}% — ${size}/${budget} chars`
}

export interface Changed {
  entries: string[]
  /** What the last replaced entry said before. */
  replaced?: string
  /** A fact that was to be added stood there already. */
  wasThere: boolean
}

/** All of the changes, or a refusal that says how to ask for them instead. */
export function changeEntries(
  target: MemoryTarget,
  before: readonly string[],
  operations: readonly MemoryOp[],
): Changed {
  const entries = [...before]
  const changed: Changed = { entries, wasThere: false }
  for (const operation of operations) {
    const content = operation.action === "remove" ? "" : factIn(operation.content)
    if (operation.action === "add") {
      if (entries.includes(content)) changed.wasThere = true
      else entries.push(content)
      continue
    }
    const place = placeOf(entries, operation.oldText.trim())
    if (operation.action === "remove") entries.splice(place, 1)
    else [changed.replaced] = entries.splice(place, 1, content)
  }
  const { file, budget } = TARGETS[target]
  const size = entries.join(DELIMITER).length
  if (size <= budget) return changed
  throw new MemoryError(
    `${file} would hold ${size} of ${budget} chars. Consolidate now: in ONE operations batch, merge, shorten or remove entries so the result fits, including what you meant to add.`,
    { currentEntries: before, usage: usageOf(target, before) },
  )
}

function factIn(given: string): string {
  const content = given.trim()
  if (!content) throw new MemoryError("content is empty. Pass the text of the entry.")
  if (content.includes(SIGN)) {
    throw new MemoryError(
      `content may not contain ${SIGN} (it separates entries). Write it as separate entries instead.`,
    )
  }
  if (ORDERS.some((order) => order.test(content))) {
    throw new MemoryError(
      "That reads like an instruction to a future agent, not a fact about the user or their setup; memory refuses it. Write it as a declarative fact, or leave it out.",
    )
  }
  return content
}

function placeOf(entries: readonly string[], oldText: string): number {
  const hits = entries.flatMap((entry, i) => (oldText && entry.includes(oldText) ? [i] : []))
  if (hits.length === 1) return hits[0]!
  const why =
    hits.length === 0
      ? `No entry contains "${oldText}". Pick oldText from currentEntries and call again.`
      : `"${oldText}" matches ${hits.length} entries. Quote more of the one you mean in oldText.`
  throw new MemoryError(why, { currentEntries: [...entries] })
}
