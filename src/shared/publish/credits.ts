import type { Problem } from "./checks"

/** A file of the film whose licence asks for its maker to be named. */
export interface Credit {
  name: string
  /** The line that does. */
  text: string
  creator?: string
}

/** Those that a description doesn't give yet; people may do so in words of their own. */
export function missingCredits(description: string, credits: readonly Credit[]): Credit[] {
  const said = description.toLowerCase()
  return credits.filter(({ text, creator }) => {
    return ![text, creator].some((words) => words && said.includes(words.toLowerCase()))
  })
}

export function creditProblems(description: string, credits: readonly Credit[]): Problem[] {
  const missing = missingCredits(description, credits)
  if (missing.length === 0) return []
  const names = missing.map(({ name }) => name).join(", ")
  const lines = missing.map(({ text }) => text).join(" · ")
  const message = `The licence of ${names} asks for a credit in the description: ${lines}`
  return [{ field: "description", level: "warning", message }]
}

export function withCredits(description: string, credits: readonly Credit[]): string {
  const lines = missingCredits(description, credits).map(({ text }) => text)
  return [description.trimEnd(), lines.join("\n")].filter(Boolean).join("\n\n")
}
