// The handbook's page of all tools, for agents that have only a shell. The tools describe themselves there.

import type { Tool } from "../calls/tool"
import { offersOf } from "./offer"
import { recordIn, type Shape, sampleOf } from "./sample"

const HEAD = `# All tools, with their fields

What MCP tells by itself. From a shell, \`pelmor call\` takes a tool's fields as one JSON object, and prints its answer as JSON. Progress and notes go to standard error; so does what a failed call says, which ends with exit code 1. Fields marked with * are needed. [Which tool for what](which-tool.md) tells when to use them. This prints one of them:

\`\`\`sh
sed -n '/^## capture$/,/^## /p' tools.md
\`\`\`
`

export function toolsPage(tools: readonly Tool[]): string {
  const { listed } = offersOf(tools).everyone
  const sections = listed.map(({ name, description, inputSchema }, i) => {
    const example = tools[i]!.example ?? {}
    const written = JSON.stringify(example)
    const call = `pelmor call ${name}${written === "{}" ? "" : ` '${written}'`}`
    const fields = fieldsOf(inputSchema as Shape, example)
    return `## ${name}\n\n${description}\n\n\`\`\`sh\n${call}\n\`\`\`\n${fields.length > 0 ? `\n${fields.join("\n")}\n` : ""}`
  })
  return [HEAD, ...sections].join("\n")
}

/** A line for each field of a record, and below it those for the fields of the records that it takes. */
function fieldsOf({ properties = {}, required = [] }: Shape, example: Record<string, unknown> = {}): string[] {
  return Object.entries(properties).flatMap(([field, shape]) => {
    const inside = fieldsOf(recordIn(shape))
    const line = `- \`${field}\`${required.includes(field) ? "*" : ""}${form(shape, example[field])}`
    return [line, ...inside.map((line) => `  ${line}`)]
  })
}

/** What a field is and what it takes, as far as its name doesn't say it. */
function form(shape: Shape, example: unknown): string {
  const { description, type, enum: values } = shape
  const takes = values
    ? `one of ${values.map((value) => `\`${value}\``).join(", ")}`
    : type === "array" || type === "object"
      ? `like \`${JSON.stringify(example ?? sampleOf(shape))}\``
      : undefined
  return `${takes ? `, ${takes}` : ""}${description ? `: ${description}` : ""}`
}
