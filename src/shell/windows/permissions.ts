/*
 * Turns the app's permission names into the DevTools protocol's through one fixed table, throwing
 * on a name it lacks.
 */
import type { Protocol } from "devtools-protocol"

type Granted = Protocol.Browser.PermissionType

const GRANTS: Record<string, Granted[]> = {
  "local-fonts": ["localFonts"],
  "clipboard-read": ["clipboardReadWrite"],
  "clipboard-sanitized-write": ["clipboardSanitizedWrite"],
  media: ["audioCapture", "videoCapture"],
}

/** The browser's names for the permissions that the app's pages have. */
export function grantsFor(permissions: readonly string[]): Granted[] {
  // Flattened because one name can stand for several grants: "media" alone gives two.
  return permissions.flatMap((name) => {
    const grants = GRANTS[name]
    if (!grants) throw new Error(`No permission is called "${name}".`)
    return grants
  })
}
