const anywhere = String.raw`(?:^|[/\\])`
const end = String.raw`(?=[/\\]|$)`

/** The first that matches names the provider; without a name it is what the pattern caught. */
const PROVIDERS: [pattern: RegExp, name?: string][] = [
  [/Library[/\\]Mobile Documents|iCloud ?Drive/i, "iCloud Drive"],
  [new RegExp(`${anywhere}Dropbox${end}`, "i"), "Dropbox"],
  [new RegExp(`${anywhere}OneDrive`, "i"), "OneDrive"],
  [/Google ?Drive|My Drive/i, "Google Drive"],
  [new RegExp(`${anywhere}Box(?: Sync)?${end}`, "i"), "Box"],
  [/Library\/CloudStorage\/([^/\\]+)/],
]

/** What to say of a folder that a program may change behind the editor's back; null for any other. */
export function cloudSyncWarning(folder: string, projectsFolder: string): string | null {
  for (const [pattern, name] of PROVIDERS) {
    const match = pattern.exec(folder)
    if (match) {
      return `${folder} is inside ${name ?? match[1]}, which syncs files in the background: it can evict media, rewrite source files mid-edit and break atomic saves. Keep projects in a local folder (e.g. ${projectsFolder}) and link media into assets/.`
    }
  }
  return null
}
