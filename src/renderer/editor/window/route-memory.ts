import { isRecord } from "../../../shared/is-record"
import type { PageName, Route } from "../project/open-project"

const KEY = "pelmor:route"

/** Notes the page that the window is on, to come back to it after a reload. */
export function rememberRoute(route: Route, storage: Pick<Storage, "setItem"> = localStorage): void {
  try {
    storage.setItem(KEY, JSON.stringify(route))
  } catch {
    // The window then starts on its first page.
  }
}

/** The page that was left. */
export function rememberedRoute(storage: Pick<Storage, "getItem"> = localStorage): Route | undefined {
  try {
    const kept: unknown = JSON.parse(storage.getItem(KEY) ?? "null")
    if (!isRecord(kept) || typeof kept.name !== "string") return undefined
    if (kept.name !== "project") return { name: kept.name as PageName }
    return typeof kept.id === "string" ? { name: "project", id: kept.id } : undefined
  } catch {
    return undefined
  }
}
