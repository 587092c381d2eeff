import { isRecord } from "../../../shared/is-record"
import type { PageName, Route } from "../project/route"

const KEY = "pelmor:route"

/** Says which project is being opened: one that ends the window would end the next one, too. */
const OPENING = "pelmor:opening"

const PLAYHEAD = "pelmor:playhead"

/** By then a project is on screen, and its first version is saved. */
const OPEN_MS = 15_000

let opened: ReturnType<typeof setTimeout> | undefined

/** Notes the page that the window is on, to come back to it after a reload. */
export function rememberRoute(route: Route): void {
  clearTimeout(opened)
  write(KEY, route)
  write(OPENING, route.name === "project" ? route.id : null)
  opened = setTimeout(forgetOpening, OPEN_MS)
}

/** For a window that closes as it should. */
export const forgetOpening = () => write(OPENING, null)

/** The project that the last window ended with, while it was being opened. */
export function endedOpening(): string | undefined {
  const id = read(OPENING)
  return typeof id === "string" ? id : undefined
}

/** The page that was left. */
export function rememberedRoute(): Route | undefined {
  const kept = read(KEY)
  if (!isRecord(kept) || typeof kept.name !== "string") return undefined
  if (kept.name !== "project") return { name: kept.name as PageName }
  return typeof kept.id === "string" ? { name: "project", id: kept.id } : undefined
}

/** Notes where the open project's playhead stands when the window closes. */
export const rememberPlayhead = (project: string, time: number) => write(PLAYHEAD, { project, time })

export function rememberedPlayhead(project: string): number {
  const kept = read(PLAYHEAD)
  return isRecord(kept) && kept.project === project && typeof kept.time === "number" ? kept.time : 0
}

/** Without a memory the window starts on its first page. */
function write(key: string, value: unknown): void {
  try {
    localStorage.setItem(key, JSON.stringify(value))
  } catch {}
}

function read(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? "null")
  } catch {
    return undefined
  }
}
