// What the library says of its skills, and which of them a search finds.

import type { Answered } from "../../../../../main/ipc/channels"

export type LibraryEntry = Answered<"skill-library:view">["skills"][number]

interface CardAction {
  label: string
  /** Both are done by installing what the library has now. */
  action?: "install" | "update"
  hint?: string
}

type Installable = Pick<
  LibraryEntry,
  "installed" | "installing" | "compatible" | "update" | "version" | "minAppVersion"
>

/** What the main button of a skill says and does. */
export function cardAction(entry: Installable): CardAction {
  const { installed, installing, compatible, update, version, minAppVersion } = entry
  if (installing !== undefined) return { label: `${installing}%` }
  if (!compatible) {
    const hint = `Needs Pelmor ${minAppVersion} or newer. Update Pelmor first.`
    return { label: installed ? "Installed" : "Install", hint }
  }
  if (update) return { label: "Update", action: "update", hint: `Update ${installed} to ${version}` }
  return installed ? { label: "Installed" } : { label: "Install", action: "install" }
}

/** Those that have every word of a search somewhere. */
export function filterLibrary<Entry extends Searched>(entries: readonly Entry[], query: string): Entry[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean)
  return entries.filter(({ title, name, description, author, category, tags }) => {
    const text = [title, name, description, author, category, ...tags].join(" ").toLowerCase()
    return words.every((word) => text.includes(word))
  })
}

type Searched = Pick<LibraryEntry, "title" | "name" | "description" | "author" | "category" | "tags">
