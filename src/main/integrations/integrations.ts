// Connects agent programs on this machine: each gets the `pelmor` command as an MCP server in its own configuration.
// No key is written there, since the command reads it when it runs.

import { realpath } from "node:fs/promises"
import { homedir, userInfo } from "node:os"
import { invalidInput } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { exists } from "../files/paths"
import { log } from "../log/log"
import { addToClaude, removeFromClaude } from "./claude"
import { editConfig, readEntry } from "./config/config-file"
import type { ConfigEntry } from "./config/format"
import type { Launch } from "./launch"
import { leadsTo, mayWriteShim, removeShim, writeShim } from "./shim"
import { installSkills, removeSkills } from "./skills"
import { type Place, type Target, targets } from "./targets"

/** Connects a program; tells in one line how. */
export async function install(name: string, launch: Launch): Promise<string> {
  const target = targetNamed(name)
  const shim = await writeShim(launch)
  const how = await register(name, target, shim)
  return `${target.label}: ${how} (${shim} mcp)${await giveSkills(target, launch)}`
}

/** Takes away what `install` brought; the command, which all programs share, goes with the last of them. */
export async function uninstall(name: string): Promise<string> {
  const target = targetNamed(name)
  if (name === "claude") await removeFromClaude()
  await removeEntry(target)
  if (target.former) await removeEntry(target.former)
  const kept = target.skillsDir ? await removeSkills(target.skillsDir) : []
  const isInUse = Object.values(await installed()).some(({ connected }) => connected)
  if (!isInUse) await removeShim()
  return `${target.label}: removed${kept.length ? ` (kept ${kept.length} file(s) of skills that you edited)` : ""}`
}

/** For each program whether it is on this machine, and whether it is connected. */
export async function installed(): Promise<Record<string, { detected: boolean; connected: boolean }>> {
  const states = Object.entries(targets()).map(async ([name, target]) => {
    const [found, entry] = await Promise.all([Promise.all(target.markers.map(exists)), entryIn(target)])
    return [name, { detected: found.includes(true), connected: entry !== undefined }] as const
  })
  return Object.fromEntries(await Promise.all(states))
}

/**
 * Heals as the app starts. In the person's own home folder connections only get the form that works: this copy runs from
 * a checkout, which may be one of several, so there it waits to be asked before it takes them over.
 */
export async function healAtStart(launch: Launch): Promise<void> {
  try {
    await moveMisplaced()
    if ((await realpath(homedir())) === (await realpath(userInfo().homedir))) {
      if (await leadsTo(launch)) await writeShim(launch)
      return
    }
    for (const line of await heal(launch)) log("info", `[integrations] re-registered: ${line}`)
  } catch (error) {
    log("warn", `[integrations] ${(error as Error).message}`)
  }
}

/** Entries that stand where their program never looked move as they are. */
async function moveMisplaced(): Promise<void> {
  for (const target of Object.values(targets())) {
    const { former } = target
    const entry = former?.file === target.file ? await entryIn(former) : undefined
    if (!isRecord(entry) || (await entryIn(target)) !== undefined) continue
    await editConfig(target.file, (format, text) => format.write(text, pathIn(target), entry as ConfigEntry))
    await removeEntry(former!)
    log("info", `[integrations] moved ${target.label}'s entry to where it is read`)
  }
}

/** Leads the command to this copy of the app, and makes connections anew that no longer work. */
export async function heal(launch: Launch): Promise<string[]> {
  if (await mayWriteShim()) await writeShim(launch)
  const lines: string[] = []
  for (const [name, target] of Object.entries(targets())) {
    if (!(await isOutdated(target))) continue
    lines.push(await install(name, launch).catch(({ message }: Error) => `${target.label}: left as it was: ${message}`))
  }
  return lines
}

async function register(name: string, target: Target, shim: string): Promise<string> {
  if (name === "claude" && (await addToClaude(shim))) return "registered with `claude mcp add` (user scope)"
  // One that stands elsewhere in the same file would be a second server.
  if (target.former?.file === target.file) await removeEntry(target.former)
  await editConfig(target.file, (format, text) => format.write(text, pathIn(target), target.entry(shim)))
  return `added to ${target.file}`
}

async function giveSkills({ skillsDir }: Target, launch: Launch): Promise<string> {
  if (!skillsDir) return ""
  const { installed, kept } = await installSkills(launch.skillsDir, skillsDir)
  return `; ${installed} skills in ${skillsDir}${kept.length ? ` (kept your edits to ${kept.length} file(s))` : ""}`
}

/** An entry by address has no key, so the app refuses it; one in a former place is not read. */
async function isOutdated(target: Target): Promise<boolean> {
  const entry = await entryIn(target)
  if (entry !== undefined) return isRecord(entry) && !("command" in entry)
  return target.former !== undefined && (await entryIn(target.former)) !== undefined
}

/** What `install` made to hold the entry goes with it, where that says nothing to the program. */
async function removeEntry(place: Place): Promise<void> {
  await editConfig(place.file, async (format, text) => {
    const rest = await format.remove(text, pathIn(place))
    const isEmpty = place.servers.length > 1 && JSON.stringify(await format.read(rest, place.servers)) === "{}"
    return isEmpty ? format.remove(rest, place.servers) : rest
  })
}

export const pathIn = ({ servers }: Place) => [...servers, "pelmor"]

const entryIn = (place: Place) => readEntry(place.file, pathIn(place))

function targetNamed(name: string): Target {
  const all = targets()
  if (Object.hasOwn(all, name)) return all[name]!
  throw invalidInput(`Unknown target ${name}; one of ${Object.keys(all).join(", ")}`)
}
