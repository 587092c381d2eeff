import type { ReadCommitResult } from "isomorphic-git"
import { beginningOf } from "../../../shared/text/beginning"

// A version is one commit. What a commit has no field for stands in lines at the end of its message.

/** Why a version was made. "auto" is the state saved before something else happens. */
const VERSION_KINDS = ["start", "auto", "agent", "undo", "redo", "restore", "save"] as const

type VersionKind = (typeof VERSION_KINDS)[number]

export interface Version {
  /** The commit's full id. */
  id: string
  title: string
  kind: VersionKind
  /** Milliseconds since 1970, in whole seconds. */
  at: number
  /** "You", an agent's name, or "Pelmor". */
  author: string
  /** The in-app chat that it was made for. */
  chat?: string
  /** The version before; the first one has none. */
  parent?: string
}

export interface SaveOptions {
  title: string
  kind: VersionKind
  author?: string
  chat?: string
  /** Makes a version even when nothing changed. */
  allowEmpty?: boolean
}

const TITLE_MAX = 200

export function message({ title, kind, chat }: SaveOptions): string {
  const line = beginningOf(oneLine(title), TITLE_MAX) || "Version"
  const facts = [`Pelmor-Kind: ${kind}`, ...(chat ? [`Pelmor-Chat: ${chat.replace(/\s+/g, "")}`] : [])]
  return `${line}\n\n${facts.join("\n")}\n`
}

export function signature(author = "") {
  const now = new Date()
  return {
    // An agent names itself. These signs would end the field, and the commit would be unreadable.
    name: oneLine(author.replace(/[<>]/g, " ")) || "Pelmor",
    email: "versions@pelmor.invalid",
    timestamp: Math.floor(now.getTime() / 1000),
    timezoneOffset: now.getTimezoneOffset(),
  }
}

export function versionOf({ oid, commit }: ReadCommitResult): Version {
  const [title = "", ...rest] = commit.message.split("\n")
  const fact = (name: string) => rest.map((line) => new RegExp(`^${name}: (\\S+)$`).exec(line)?.[1]).find(Boolean)
  const chat = fact("Pelmor-Chat")
  const [parent] = commit.parent
  return {
    id: oid,
    title,
    kind: VERSION_KINDS.find((kind) => kind === fact("Pelmor-Kind")) ?? "save",
    at: commit.author.timestamp * 1000,
    author: commit.author.name,
    ...(chat && { chat }),
    ...(parent && { parent }),
  }
}

function oneLine(text: string): string {
  return text.replace(/[\s\p{Cc}]+/gu, " ").trim()
}
