import { copyFile, readdir, readFile } from "node:fs/promises"
import { join, resolve } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { type Label, readLabels } from "../../shared/plan/labels"
import { validTime } from "../../shared/plan/publish-date"
import { jsonText, parseJsonStrict, readJson, requireObject } from "../files/content/json"
import { ifMissing, ifUnreadable } from "../files/if-missing"
import { exists, makeFolder, makeHome } from "../files/paths"
import { serial } from "../files/serial"
import { changeText } from "../files/writing/change-text"
import { replaceFile } from "../files/writing/replace-file"
import { writeFileAtomic } from "../files/writing/write-file"
import type { WorkspaceRecord } from "../registry/registry"
import type { LinkedAccount } from "./accounts"

// What makes a workspace's videos its own lies in its folder, for people and agents to read and to edit.

export const WORKSPACE_DATA = ".pelmor"

/** What a registry from before workspaces, or a fresh profile, starts with. */
export const FIRST_WORKSPACE = "My workspace"

/** The part of `workspace.md` that goes into an agent's prompt; it reads the rest from the file. */
const IDENTITY_MAX = 6000
const IDENTITY_FILE_MAX = 20_000

/** What operating systems leave in any folder. */
export const JUNK = [".DS_Store", "Thumbs.db", "desktop.ini"]

/** The facts in `workspace.json` that the app knows. */
interface WorkspaceMeta {
  name: string
  icon: string
  accounts: LinkedAccount[]
  labels?: Label[]
  /** When date-only publish dates go out, as "HH:MM". */
  publishTime?: string
}

export function workspacePaths(dir: string) {
  const paths = dataPaths(dir)
  return { ...paths, identity: join(paths.data, "workspace.md"), meta: join(paths.data, "workspace.json") }
}

/** What all workspaces share, in the projects folder. */
export function sharedPaths(root: string) {
  const paths = dataPaths(root)
  return { ...paths, library: join(paths.data, "library"), libraryMade: join(paths.data, "library-made-files") }
}

function dataPaths(dir: string) {
  const data = join(dir, WORKSPACE_DATA)
  return { data, skills: join(data, "skills"), assets: join(data, "assets"), memory: join(data, "memory") }
}

export function identityTemplate(name: string): string {
  return `# ${name}

What this workspace is, for every agent that edits its videos. Write facts, not orders.

## Niche

## Audience

## Personality and voice

## Editing style

## Rules
`
}

/** Makes the folder and what is missing in it. Its memory may start from another one. */
export async function ensureWorkspaceFiles(
  { dir, name, icon }: Pick<WorkspaceRecord, "dir" | "name" | "icon">,
  memoryFrom?: string,
): Promise<void> {
  const paths = workspacePaths(dir)
  await makeHome(dir)
  for (const folder of [paths.memory, paths.assets]) await makeFolder(folder)
  if (!(await exists(paths.identity))) await writeFileAtomic(paths.identity, identityTemplate(name))
  if (!(await exists(paths.meta))) await writeFileAtomic(paths.meta, jsonText({ name, icon, accounts: [] }))
  const memory = join(paths.memory, "MEMORY.md")
  if (memoryFrom && (await exists(memoryFrom)) && !(await exists(memory))) await copyFile(memoryFrom, memory)
}

/** Reads `workspace.json` as far as it makes sense; null when it is missing or does not parse. */
export async function readMeta(dir: string): Promise<WorkspaceMeta | null> {
  const file = await readJson<unknown>(workspacePaths(dir).meta, null)
  return isRecord(file) ? metaOf(file) : null
}

/**
 * Changes `workspace.json`, one change at a time. `change` gives the keys to set and its result; every other key stays
 * where it is. A file with a mistake in it is refused and left alone.
 */
export function updateMeta<T>(
  { dir, name, icon }: Pick<WorkspaceRecord, "dir" | "name" | "icon">,
  change: (meta: WorkspaceMeta) => { set: Partial<WorkspaceMeta>; result: T },
): Promise<T> {
  const path = workspacePaths(dir).meta
  return serial(`meta#${resolve(dir)}`, async () => {
    let answer: { result: T } | undefined
    await changeText(path, async (before) => {
      const file = requireObject(parseJsonStrict<unknown>(before ?? "", path, { name, icon, accounts: [] }), path)
      const { set, result } = change(metaOf(file))
      answer = { result }
      if (set.labels) listIn(file, "labels", path)
      const others = set.accounts && listIn(file, "accounts", path).filter((entry) => !isAccount(entry))
      const text = jsonText({ ...file, ...set, ...(others && { accounts: [...set.accounts!, ...others] }) })
      return text === jsonText(file) ? before : text
    })
    return answer!.result
  })
}

/** `workspace.md` up to a length; empty when it cannot be read. */
export async function readIdentity(dir: string, max = IDENTITY_MAX): Promise<{ text: string; truncated: boolean }> {
  const text = await readIdentityFile(dir)
  return { text: text.slice(0, max), truncated: text.length > max }
}

/** The same in one text, which says where it was cut. */
export async function shownIdentity(dir: string): Promise<string> {
  const { text, truncated } = await readIdentity(dir)
  return truncated ? `${text}…\n\n(Cut short here: the rest is in ${workspacePaths(dir).identity})` : text
}

export function readIdentityFile(dir: string): Promise<string> {
  return readFile(workspacePaths(dir).identity, "utf8").catch(ifMissing(""))
}

/** `before` is the text that it was made from, where somebody else may write as well. */
export async function writeIdentity(dir: string, content: unknown, before?: string): Promise<void> {
  if (typeof content !== "string" || !content.trim()) {
    throw invalidInput("Pass content: the whole workspace.md, in markdown.")
  }
  if (content.length > IDENTITY_FILE_MAX) {
    throw invalidInput(
      `content is ${content.length} characters; keep workspace.md under ${IDENTITY_FILE_MAX}. Keep the facts and cut the rest.`,
    )
  }
  const { identity } = workspacePaths(dir)
  const text = `${content.trim()}\n`
  if (before === undefined) return writeFileAtomic(identity, text)
  if (await replaceFile(identity, text, (await exists(identity)) ? before : null)) return
  throw new Failure("conflict", "workspace.md was changed just now. Read it again, and put your change into that.")
}

/** Gives `workspace.md` its new title, as long as nobody has written in it. */
export async function renameUntouchedIdentity(dir: string, from: string, to: string): Promise<void> {
  if ((await readIdentityFile(dir)) !== identityTemplate(from)) return
  await writeFileAtomic(workspacePaths(dir).identity, identityTemplate(to))
}

/** Whether a folder holds a workspace as the app made it and nothing else. */
export async function untouchedWorkspace(dir: string, name: string): Promise<boolean> {
  const { data } = workspacePaths(dir)
  const isUnused = async (entry: string): Promise<boolean> => {
    if (entry === "workspace.md") return (await readIdentityFile(dir)) === identityTemplate(name)
    if (entry === "workspace.json") {
      const meta = await readMeta(dir)
      return meta?.name === name && !meta.icon && meta.accounts.length === 0 && !meta.labels?.length
    }
    const isFolder = ["skills", "assets", "memory"].includes(entry)
    return JUNK.includes(entry) || (isFolder && (await holdsOnly(join(data, entry), JUNK)))
  }
  if (!(await holdsOnly(dir, [...JUNK, WORKSPACE_DATA]))) return false
  const entries = await readdir(data).catch(ifUnreadable(undefined))
  return entries !== undefined && (await Promise.all(entries.map(isUnused))).every(Boolean)
}

/** Whether a folder can be read and holds nothing but these names. */
export async function holdsOnly(folder: string, names: readonly string[]): Promise<boolean> {
  const found = await readdir(folder).catch(ifUnreadable(undefined))
  return found?.every((name) => names.includes(name)) ?? false
}

/** A list that is about to change. What stands in its place in another form would be lost. */
function listIn(file: Record<string, unknown>, key: string, path: string): unknown[] {
  const list = file[key] ?? []
  if (Array.isArray(list)) return list
  throw invalidInput(`${path} must hold a list as "${key}"; fix it and try again. Pelmor did not change it.`)
}

function isAccount(entry: unknown): entry is LinkedAccount {
  return isRecord(entry) && typeof entry.url === "string" && typeof entry.platform === "string"
}

/** Earlier versions took a channel's id for its handle. */
function withTrueHandle({ handle, ...account }: LinkedAccount): LinkedAccount {
  return handle && !account.url.includes(`/channel/${handle}`) ? { ...account, handle } : account
}

function metaOf({ name, icon, accounts, labels, publishTime }: Record<string, unknown>): WorkspaceMeta {
  return {
    name: typeof name === "string" ? name : "",
    icon: typeof icon === "string" ? icon : "",
    accounts: (Array.isArray(accounts) ? accounts : []).filter(isAccount).map(withTrueHandle),
    ...(Array.isArray(labels) && { labels: readLabels(labels) }),
    ...(validTime(publishTime) && { publishTime }),
  }
}
