// The one command that every agent's configuration names. The app writes it anew, so an app that moved strands no agent.

import { chmod, lstat, readFile, stat } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { Failure } from "../../shared/failure"
import { writeFileAtomic } from "../files/write-file"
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
  } catch {
    return false
  }
}

function shimText({ command, args }: Launch): string {
  const words = [command, ...args]
  if (process.platform !== "win32") return `${head()}exec ${words.map(quoteForShell).join(" ")} "$@"\n`
  return `${head()}${words.map((word) => `"${word.replaceAll("%", "%%")}"`).join(" ")} %*\r\n`
}

const head = () => (process.platform === "win32" ? `@echo off\r\nrem ${MARK}\r\n` : `#!/bin/sh\n# ${MARK}\n`)

export const quoteForShell = (word: string) => `'${word.replaceAll("'", `'\\''`)}'`
