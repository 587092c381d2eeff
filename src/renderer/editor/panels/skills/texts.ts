// What the panel says of skills.

const TRIGGER = /^use (it )?when\s+/i

/** A description tells agents when to use a skill; people read what it is for. */
export function blurb(description: string): string {
  const rest = description.replace(TRIGGER, "")
  return rest === description ? description : rest.charAt(0).toUpperCase() + rest.slice(1)
}

const [KB, MB, GB] = [1024, 1024 ** 2, 1024 ** 3]

export function size(bytes: number): string {
  if (bytes < KB) return `${bytes} B`
  if (bytes < MB) return `${Math.round(bytes / KB)} KB`
  if (bytes < GB) return `${bytes < 10 * MB ? (bytes / MB).toFixed(1) : Math.round(bytes / MB)} MB`
  return `${(bytes / GB).toFixed(1)} GB`
}

const ACRONYMS = new Set("ai ui ux api llm sql css html ios tv".split(" "))

/** "ui-tips-for-tv" is "UI Tips For TV". */
export const exampleTitle = (slug: string) =>
  slug
    .split("-")
    .map((word) => (ACRONYMS.has(word) ? word.toUpperCase() : word.charAt(0).toUpperCase() + word.slice(1)))
    .join(" ")
