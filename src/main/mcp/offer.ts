// The tools that a session gets, as the protocol lists them, and how the arguments of their calls are read.

import type { Tool as ListedTool } from "@modelcontextprotocol/sdk/types.js"
import { z } from "zod"
import { invalidInput } from "../../shared/failure"
import type { Tool } from "../calls/tool"
import { PASS_TOOLS } from "./catalog"
import { recordIn, type Shape, sampleOf } from "./sample"

export interface Offer {
  listed: ListedTool[]
  tools: ReadonlyMap<string, Tool>
}

interface Offers {
  everyone: Offer
  /** For an independent reviewer. */
  reviewer: Offer
}

const known = new WeakMap<readonly Tool[], Offers>()
const schemas = new WeakMap<Tool, z.ZodObject>()

/** Describing all inputs takes longer than the rest of a session's start, so it is done once for all sessions. */
export function offersOf(tools: readonly Tool[]): Offers {
  const offers = known.get(tools) ?? {
    everyone: offerOf(tools),
    reviewer: offerOf(tools.filter(({ name }) => PASS_TOOLS.has(name)).map(forReviewer)),
  }
  known.set(tools, offers)
  return offers
}

/** What a session gets that has more tools than others. */
export function withMore({ listed, tools }: Offer, more: readonly Tool[]): Offer {
  const added = offerOf(more)
  return { listed: [...listed, ...added.listed], tools: new Map([...tools, ...added.tools]) }
}

function offerOf(tools: readonly Tool[]): Offer {
  return { listed: tools.map(listed), tools: new Map(tools.map((tool) => [tool.name, tool])) }
}

/** `output` says where a tool writes its file, which is not for a reviewer to choose. */
function forReviewer(tool: Tool): Tool {
  const { output, ...input } = tool.input
  return { ...tool, input, readOnly: true }
}

/** Made anew for each call it would take longer than the reading. */
function schemaOf(tool: Tool): z.ZodObject {
  const schema = schemas.get(tool) ?? z.strictObject(tool.input)
  schemas.set(tool, schema)
  return schema
}

function listed(tool: Tool): ListedTool {
  const { name, title, description, readOnly = false, checksItself } = tool
  const how = { io: "input", target: "draft-7", ...(checksItself && { override: tellInWords }) } as const
  const { $schema, ...inputSchema } = z.toJSONSchema(schemaOf(tool), how)
  return {
    name,
    title,
    description,
    inputSchema: inputSchema as ListedTool["inputSchema"],
    annotations: { readOnlyHint: readOnly },
  }
}

/**
 * Some agent programs refuse what doesn't fit a schema by themselves, one problem at a time. Where a tool says more of
 * that, its limits are words that bind nobody.
 */
function tellInWords({ jsonSchema: schema }: { jsonSchema: z.core.JSONSchema.BaseSchema }): void {
  const { description, required, enum: values, minimum, maximum, maxLength, minItems, maxItems } = schema
  const limits = [
    description,
    required?.length && `Needs ${required.join(", ")}.`,
    values && `One of ${values.join(", ")}.`,
    maxLength !== undefined && `At most ${maxLength} characters.`,
    maxItems !== undefined && `From ${minItems ?? 0} to ${maxItems}.`,
    // Any whole number has bounds by itself.
    maximum !== undefined && maximum < Number.MAX_SAFE_INTEGER && `From ${minimum} to ${maximum}.`,
  ]
  const told = limits.filter(Boolean).join(" ")
  if (told) schema.description = told
  const binding = ["required", "enum", "minimum", "maximum", "minLength", "maxLength", "minItems", "maxItems"] as const
  for (const key of [...binding, "additionalProperties"] as const) delete schema[key]
}

/** The arguments as the tool takes them. What is wrong with them is told so that the agent can mend it at once. */
export function readArguments(tool: Tool, given: unknown): Record<string, unknown> {
  if (tool.checksItself) return Object(given ?? {})
  const { data, error } = schemaOf(tool).safeParse(given ?? {})
  if (data) return data
  // The first says it most closely; what follows of the same field comes from the other forms that it may have.
  const problems = new Map<string, string>()
  for (const issue of error.issues) {
    const field = String(issue.path[0] ?? "")
    if (!problems.has(field)) problems.set(field, problem(issue, field, tool, given))
  }
  throw invalidInput(`${[...problems.values()].join(" ")} Call ${tool.name} again with that mended.`)
}

function unknownField(given: string[], holder: string, known: object = {}): string {
  const fields = Object.keys(known).join(", ")
  const unknown = given.map((key) => `"${key}"`).join(" or ")
  return `There is no field ${unknown} in ${holder}; ${fields ? `pass only ${fields}` : "it takes none"}.`
}

function problem(issue: z.core.$ZodIssue, field: string, tool: Tool, given: unknown): string {
  if (issue.code === "unrecognized_keys" && !field) return unknownField(issue.keys, tool.name, tool.input)
  const type = tool.input[field] as z.ZodType
  const shape = z.toJSONSchema(type, { io: "input", target: "draft-7" }) as Shape
  if (issue.code === "invalid_type" && type.def.error) return issue.message
  if (issue.code === "unrecognized_keys") return unknownField(issue.keys, field, recordIn(shape).properties)
  const about = type.description ? `: ${type.description}` : "."
  if (issue.path.length === 1 && (Object(given) as Record<string, unknown>)[field] === undefined) {
    return `Pass ${field}${shape.enum ? `, one of ${shape.enum.join(", ")}` : ""}${about}`
  }
  if (issue.code === "invalid_type" || issue.code === "invalid_union") {
    const sample = JSON.stringify(tool.example?.[field] ?? sampleOf(shape))
    return `${field} has another form than it takes. Pass it like ${sample}${about}`
  }
  const place =
    field +
    issue.path
      .slice(1)
      .map((step) => `[${String(step)}]`)
      .join("")
  // What it lists has to be passed as it is written there.
  const why = issue.message.charAt(0).toLowerCase() + issue.message.slice(1)
  return `${place} does not fit (${why})${about}`
}
