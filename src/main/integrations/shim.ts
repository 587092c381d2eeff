// The one command that every agent's configuration names. The app writes it anew, so an app that moved strands no agent.

import { chmod, lstat, readFile, rm, stat } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { Failure } from "../../shared/failure"
import { ifUnreadable } from "../files/if-missing"
import { writeFileAtomic } from "../files/writing/write-file"
import type { Launch } from "./launch"

const MARK = "Pelmor CLI - rewritten by the app on every start."
const OURS_MAX_BYTES = 16 * 1024

export function shimPath(): string {
  if (process.platform !== "win32") return join(homedir(), ".local", "bin", "pelmor")
  return join(process.env.LOCALAPPDATA || join(homedir(), "AppData", "Local"), "Pelmor", "bin", "pelmor.cmd")
}

/** Writes the command and gives its path. */
export async function writeShim(launch: Launch): Promise<string> {
  const path = shimPath()
  if (!(await mayWriteShim())) {
    throw new Failure("conflict", `${path} belongs to another program: move it away, then connect again.`)
  }
  // A link is replaced itself: what it names may be anything.
  await writeFileAtomic(path, shimText(launch))
  if (process.platform !== "win32") await chmod(path, 0o755)
  return path
}

export async function removeShim(): Promise<void> {
  if (await mayWriteShim()) await rm(shimPath(), { force: true })
}

/** Whether the command is there and starts this copy of the app. */
export async function leadsTo({ args: [script = ""] }: Launch): Promise<boolean> {
  const text = await readFile(shimPath(), "utf8").catch(ifUnreadable(""))
  const named = process.platform === "win32" ? `"${script}"` : quoteForShell(script)
  return text.startsWith(head()) && text.includes(named)
}

/** Whether nothing is at the command's place but what the app put there. */
export async function mayWriteShim(): Promise<boolean> {
  const path = shimPath()
  const isFree = await lstat(path).then(
    () => false,
    (error) => error.code === "ENOENT",
  )
  if (isFree) return true
  try {
    const found = await stat(path)
    if (!found.isFile() || found.size > OURS_MAX_BYTES) return false
    return (await readFile(path, "utf8")).startsWith(head())
  } catch (error) {
    return ifUnreadable(false)(error)
  }
}

/** A folder that was moved can't write it anew, so the command itself says what to do then. */
function shimText({ command, args }: Launch): string {
  const words = [command, ...args]
  const [script = command] = args
  const moved = `Pelmor is no longer at ${script}. In the folder where it is now, run: node dist/pelmor.js install`
  if (process.platform !== "win32") {
    const file = quoteForShell(script)
    const check = `[ -e ${file} ] || { echo ${quoteForShell(`pelmor: ${moved}`)} >&2; exit 1; }\n`
    return `${head()}${check}exec ${words.map(quoteForShell).join(" ")} "$@"\n`
  }
  const quoted = (word: string) => `"${word.replaceAll("%", "%%")}"`
  const check = `if not exist ${quoted(script)} (echo ${quoted(`pelmor: ${moved}`)} 1>&2 & exit /b 1)\r\n`
  return `${head()}${check}${words.map(quoted).join(" ")} %*\r\n`
}

const head = () => (process.platform === "win32" ? `@echo off\r\nrem ${MARK}\r\n` : `#!/bin/sh\n# ${MARK}\n`)

export const quoteForShell = (word: string) => `'${word.replaceAll("'", `'\\''`)}'`
