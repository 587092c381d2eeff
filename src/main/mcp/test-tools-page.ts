// The handbook's page of all tools, for agents that have only a shell. The tools describe themselves there.

import type { Tool } from "../calls/tool"
import { offersOf } from "./offer"
import { type Shape, sampleOf } from "./sample"

const HEAD = `# All tools, with their fields

What MCP tells by itself. From a shell, \`pelmor call\` takes a tool's fields as one JSON object, and prints its answer as JSON. Progress and notes go to standard error; so does what a failed call says, which ends with exit code 1. Fields marked with * are needed. [Which tool for what](which-tool.md) tells when to use them. This prints one of them:

\`\`\`sh
sed -n '/^## capture$/,/^## /p' tools.md
\`\`\`
`

export function toolsPage(tools: readonly Tool[]): string {
  const { listed } = offersOf(tools).everyone
  const sections = listed.map(({ name, description, inputSchema }, i) => {
    const { properties = {}, required = [] } = inputSchema as Shape
    const example = JSON.stringify(tools[i]!.example ?? {})
    const call = `pelmor call ${name}${example === "{}" ? "" : ` '${example}'`}`
    const fields = Object.entries(properties).map(
      ([field, shape]) =>
        `- \`${field}\`${required.includes(field) ? "*" : ""}${form(shape, tools[i]!.example?.[field])}`,
    )
    return `## ${name}\n\n${description}\n\n\`\`\`sh\n${call}\n\`\`\`\n${fields.length > 0 ? `\n${fields.join("\n")}\n` : ""}`
  })
  return [HEAD, ...sections].join("\n")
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
