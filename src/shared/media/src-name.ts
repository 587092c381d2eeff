// What a composition's `src` says by itself, before anyone looks for the file.

/** The libraries outside a project whose files an address names. */
export const LIBRARY_SCOPES = ["workspace", "shared"] as const

export type LibraryScope = (typeof LIBRARY_SCOPES)[number]

export interface LibraryAddress {
  scope: LibraryScope
  /** The file inside the library's folder, as it is written: nobody has checked it yet. */
  path: string
}

/** The library file that a src names, as in "workspace:logos/mark.png"; null for any other src. */
export function parseAddress(src: string): LibraryAddress | null {
  const scope = LIBRARY_SCOPES.find((scope) => src.startsWith(`${scope}:`))
  return scope ? { scope, path: src.slice(scope.length + 1) } : null
}

/** The name that people see for any src: its last part. */
export function srcFileName(src: string): string {
  const path = parseAddress(src)?.path ?? src
  return path.split(/[/\\]/).at(-1) || src
}

/** Whether a src is fetched from where it says, rather than looked for among files. */
export const isWebAddress = (src: string) => /^(https?|data|blob):/i.test(src)
