/** What a project that is made of dropped files is called: its one file, or the folder that they come from. */
export function nameForFiles(paths: readonly string[]): string {
  const parts = paths.map((path) => path.split(/[/\\]+/).filter(Boolean))
  if (parts.length === 1) return parts[0]!.at(-1)?.replace(/\.[^.]*$/, "") || "Untitled"
  const folders = new Set(parts.map((names) => names.slice(0, -1).join("/")))
  return (folders.size === 1 && parts[0]!.at(-2)) || "Untitled"
}
