/** A name that every file system accepts: what a person or a project calls a scene may hold any character. */
export function safeName(name: string): string {
  return name.replace(/[/\\:*?"<>|]+/g, "-") || "export"
}
