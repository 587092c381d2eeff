// The head of a SKILL.md: lines of `key: value` between two fences. It isn't YAML.

export interface SkillText {
  name: string
  description: string
  /** Every key with its value as text. */
  fields: Record<string, string>
  body: string
}

export function frontmatter(whole: string): SkillText | undefined {
  // Some editors on Windows begin a file with a mark of its encoding.
  const text = whole.replace(/^\ufeff/, "")
  const [, head, body = ""] = /^---\r?\n([\s\S]*?)^---(?:\r?\n)?([\s\S]*)$/m.exec(text) ?? []
  if (head === undefined || !text.startsWith("---")) return undefined
  const fields = new Map<string, string>()
  for (const line of head.split(/\r?\n/)) {
    const [, key, value = ""] = /^([A-Za-z][\w-]*):(.*)$/.exec(line) ?? []
    if (key && !fields.has(key)) fields.set(key, value.trim().replace(/^["']/, "").replace(/["']$/, ""))
  }
  return {
    name: fields.get("name") ?? "",
    description: fields.get("description") ?? "",
    fields: Object.fromEntries(fields),
    body,
  }
}

/** The same text under another name. */
export function renamed(text: string, name: string): string {
  return text.replace(/^name:.*$/m, () => `name: ${name}`)
}
