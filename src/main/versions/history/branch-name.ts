const NAME_MAX = 60

/** What is wrong with the name that somebody typed for a branch; null when nothing is. */
export function branchNameError(name: string): string | null {
  if (!name.trim()) return "Give the branch a name."
  if (name.length > NAME_MAX) return "Keep a branch name under 60 characters."
  // The vowel signs of many scripts are marks, not letters.
  const isPlain = /^[\p{L}\p{N}][\p{L}\p{M}\p{N} ._-]*$/u.test(name)
  if (isPlain && !name.includes("..") && !/(\.|\.lock)$/i.test(name.trimEnd())) return null
  return "Use letters, numbers, spaces, dots, dashes and underscores in a branch name, starting with a letter or number."
}

export function refName(name: string): string {
  return name.trim().replace(/\s+/g, "-")
}

/** The branch that has this name already. On many disks a name in other letter case names the same file. */
export function branchNamed(name: string, branches: readonly string[]): string | undefined {
  const folded = (text: string) => text.normalize().toUpperCase()
  return branches.find((branch) => folded(branch) === folded(name))
}
