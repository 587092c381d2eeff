import { z } from "zod"
import { invalidInput } from "../../shared/failure"
import type { Edit } from "../../shared/source/edits"

// Edits come from pages and other programs. The engine relies on their form, so a batch that lacks it is refused as a
// whole, before anything is done with it.

const address = z.string()
const props = z.record(z.string(), z.unknown()).optional()
const text = z.string().optional()
/** The pending id of what an edit makes. */
const source = address.optional()
const placement = { parent: address, before: address.optional(), after: address.optional() }

const FORMS: { [Kind in Edit["kind"]]: z.ZodType } = {
  set: z.object({ source: address, props, text, literal: z.array(z.string()).optional() }),
  variable: z.object({ file: z.string(), name: z.string() }),
  remove: z.object({ source: address }),
  insert: z.object({ ...placement, jsx: text, tag: text, props, text, source }),
  move: z.object({ source: address, ...placement }),
  wrap: z.object({ sources: z.array(address), tag: z.string(), props, source }),
  unwrap: z.object({ source: address }),
  unroll: z.object({ source: address, items: z.array(z.object({ props, text, source })) }),
  // What the ranges hold is for the clip to judge.
  keep: z.object({ source: address, keep: z.array(z.unknown()), notes: z.array(z.string().nullish()).optional() }),
}

/** The engine itself refuses kinds that it does not know, by the address that such an edit names. */
const UNKNOWN = z.object({ kind: z.string(), source: address })

export function requireWellFormed(batch: unknown): void {
  if (!Array.isArray(batch)) throw invalidInput("Nothing was changed: the edits must come as a list.")
  for (const [index, edit] of batch.entries()) {
    const kind: unknown = edit?.kind
    const form = typeof kind === "string" && Object.hasOwn(FORMS, kind) ? FORMS[kind as Edit["kind"]] : UNKNOWN
    const [issue] = form.safeParse(edit).error?.issues ?? []
    if (!issue) continue
    const place = issue.path.length > 0 ? `\`${issue.path.join(".")}\` of edit ${index + 1}` : `edit ${index + 1}`
    const name = typeof kind === "string" ? ` (${kind})` : ""
    const why = issue.message.replace(/^Invalid input: /, "")
    throw invalidInput(`Nothing was changed: ${place}${name} does not fit: ${why}.`)
  }
}
