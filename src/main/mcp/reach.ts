// What an agent of the app's own reaches through a tool is held to the same folders as its commands, and asked about on
// the same card. Agents from outside run as the person anyway.

import { stat } from "node:fs/promises"
import { dirname, isAbsolute, join, resolve } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { isWebAddress } from "../../shared/media/src-name"
import type { FilmReader } from "../calls/film-reader"
import type { Holder } from "../calls/held-files"
import { type Access, namedFiles } from "../calls/named-files"
import type { Tool } from "../calls/tool"
import { walkFolder } from "../files/folders/walk-folder"
import { ifUnreadable, ifUnusable } from "../files/if-missing"
import { fromHome, insideRoot, leadToOne, realFolder } from "../files/paths"
import { FolderGate, type OutsideReach, type Reach } from "../harness/folder-rule/gate"
import { isWithin } from "../harness/folder-rule/paths"
import { storeDir } from "../library/footage-store/store"
import type { McpHost } from "./host"
import { isOutsideAgent, type SessionProfile } from "./profile"

type Host = Pick<McpHost, "projects" | "sources" | "chatOutside" | "chatHolder" | "askForChat">

/** The folder rule, for as long as one call lasts. */
interface FolderRule {
  /** Fails for what the caller may not reach. What is allowed once stays so until the call ends. */
  require(reaches: readonly Reach[]): Promise<void>
  /** Judges what films name; none where those are there to be seen. */
  films?: FilmReader
  /** Judges files as they are opened. */
  holder?(): Promise<Holder>
}

/** None for an agent from outside. */
export function folderRuleOf(host: Host, profile: SessionProfile, signal: AbortSignal): FolderRule | undefined {
  if (isOutsideAgent(profile)) return undefined
  const { chatId = "", folders } = profile
  if (folders) return { require: (reaches) => requireWithin(folders, reaches) }

  const allowed = new Set<string>()
  const keyOf = ({ access, real }: OutsideReach) => `${access} ${real}`
  const outside = async (reaches: readonly Reach[]) =>
    (await host.chatOutside(chatId, reaches)).filter((reach) => !allowed.has(keyOf(reach)))
  async function require(reaches: readonly Reach[]): Promise<void> {
    const asked = await outside(reaches)
    if (asked.length === 0) return
    await host.askForChat(chatId, asked, signal)
    for (const reach of asked) allowed.add(keyOf(reach))
  }
  return {
    require,
    films: {
      isOpen: async (path) => (await outside(await readsOf([path]))).length === 0,
      ask: async (paths) => require(await readsOf(paths)),
    },
    async holder() {
      const holder = await host.chatHolder(chatId)
      const isAllowed = (access: Access, real: string) =>
        [...allowed].some((key) => {
          const [given = "", ...words] = key.split(" ")
          return [access, "write"].includes(given) && isWithin(words.join(" "), real)
        })
      return { ...holder, may: (access, real) => holder.may(access, real) || isAllowed(access, real) }
    },
  }
}

async function requireWithin(folders: readonly string[], reaches: readonly Reach[]): Promise<void> {
  const gate = new FolderGate({ workspace: [...folders], readable: [] })
  const [outside] = await gate.outside(reaches, "/")
  if (!outside) return
  throw new Failure("blocked", `A review sees its project and nothing else, and ${outside.path} lies outside.`, {
    advice: "Work with what is there, and say what you could not look at.",
  })
}

/** All that a call would get to by what its arguments name: its project, and each file and folder. */
export async function reachesOf(
  host: Host,
  { input, readOnly }: Tool,
  args: Record<string, unknown>,
): Promise<Reach[]> {
  const project = projectOf(host, args)
  const named = namedFiles(input, args).map(async ({ name, access }) => {
    const path = await (access === "read" ? sourceOf(host, project?.id, name) : targetOf(project?.dir, name))
    return path === undefined ? [] : reachesAt(path, access)
  })
  const own: Reach[] = project ? [{ path: project.dir, access: readOnly ? "read" : "write" }] : []
  return [...own, ...(await Promise.all(named)).flat()]
}

/**
 * Fails where a tool would write over what it reads, among the pictures of a sequence that it reads, or where versions
 * keep their footage.
 */
export async function requireNewOutput(host: Host, { input }: Tool, args: Record<string, unknown>): Promise<void> {
  const project = projectOf(host, args)
  const named = namedFiles(input, args)
  for (const output of named.filter(({ access }) => access === "write")) {
    const target = targetOf(project?.dir, output.name)
    if (target === undefined) continue
    if (await isInStore(target)) {
      throw invalidInput(`${output.name} lies where versions keep their footage. Pass another path.`)
    }
    for (const { name } of named.filter(({ access }) => access === "read")) {
      const source = await sourceOf(host, project?.id, name)
      const isRead =
        source && ((await leadToOne(source, target)) || (await insideRoot(await realFolder(source), target)))
      if (isRead) throw invalidInput(`${output.name} is what the tool reads, and stays as it is. Pass another path.`)
    }
  }
}

async function isInStore(path: string): Promise<boolean> {
  const folders = await Promise.all([path, dirname(path)].map(realFolder))
  return folders.some((folder) => folder === storeDir(resolve(folder, "..", "..")))
}

export const readsOf = async (paths: readonly string[]): Promise<Reach[]> =>
  (await Promise.all(paths.map((path) => reachesAt(path, "read")))).flat()

function projectOf({ projects }: Host, { projectId }: Record<string, unknown>) {
  try {
    return typeof projectId === "string" ? projects.get(projectId) : undefined
  } catch {}
}

/** A name that leads nowhere is the tool's to refuse. */
async function sourceOf({ sources }: Host, project: string | undefined, name: string): Promise<string | undefined> {
  if (isWebAddress(name)) return undefined
  const whole = fromHome(name)
  return sources.resolveSrc(project, name).catch(ifUnusable(isAbsolute(whole) ? whole : undefined))
}

/** Where a tool writes what is no whole path: in the project's library. */
function targetOf(dir: string | undefined, name: string): string | undefined {
  const whole = fromHome(name)
  return isAbsolute(whole) ? whole : dir && join(dir, "assets", name)
}

/** Whoever reads a folder follows the links in it. */
async function reachesAt(path: string, access: Access): Promise<Reach[]> {
  const isFolder = access === "read" && (await stat(path).catch(ifUnreadable(undefined)))?.isDirectory()
  if (!isFolder) return [{ path, access }]
  const { links, isWhole } = await walkFolder(path, (_path, name) => name !== "node_modules")
  // Where a link was left out, nobody could say what is read.
  if (!isWhole) throw invalidInput(`${path} holds too much to look through. Name the one file or folder in it.`)
  return [{ path, access, isWhole: true }, ...links.map((link): Reach => ({ path: join(path, link), access }))]
}
