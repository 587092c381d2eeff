/*
 * Keeps a copy of yt-dlp on disk and gives its path. Calls to ensure queue up, so one at a time
 * reads the state file, asks for the newest release, installs it and writes the state. A program
 * that is there is returned without waiting for the network unless a check is forced. When a check
 * or an install fails, the present copy is used, and only without one does the call fail.
 */
import { chmod, rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { Failure } from "../../../shared/failure"
import { reasonOf } from "../../../shared/text/plain-words"
import { readJson } from "../../files/content/json"
import { ifUnreadable } from "../../files/if-missing"
import { exists, makeFolder } from "../../files/paths"
import { brokenOff, receive } from "../../files/writing/receive"
import { moveOver, tempPath, writeFileAtomic } from "../../files/writing/write-file"
import { log } from "../../log/log"

const RELEASES = "https://github.com/yt-dlp/yt-dlp/releases"
const DAY_MS = 86_400_000
const LATEST_WITHIN_MS = 20_000

/** Which release is installed, and when that was last known to be the newest. */
interface State {
  version?: string
  /**
   * Milliseconds since 1970. A missing value counts as 0, so a check is due.
   */
  checkedAt?: number
}

export interface ProgramUses {
  /** Each release has a folder of its own in there. */
  folder: string
  fetch?: typeof fetch
  platform?: string
  arch?: string
}

/** The downloader itself: fetched when it is first needed, checked against its published sums, and kept current. */
export class Program {
  readonly #uses: Required<ProgramUses>
  #turn: Promise<unknown> = Promise.resolve()

  constructor(uses: ProgramUses) {
    this.#uses = { fetch, platform: process.platform, arch: process.arch, ...uses }
  }

  /** Gives its path. One check or download runs at a time; `force` looks for a newer release first. */
  ensure(force = false): Promise<string> {
    const next = this.#turn.then(() => this.#ensureNow(force))
    // The queue goes on after a failure, while the caller still gets the error through next.
    // Without the catch one failed call would fail all later ones.
    this.#turn = next.catch(() => {})
    return next
  }

  async #ensureNow(force: boolean): Promise<string> {
    const asset = this.#asset()
    const state = await readJson<State>(this.#stateFile, {}).catch(ifUnreadable<State>({}))
    const current = state.version ? this.#place(state.version, asset) : undefined
    const isThere = current !== undefined && (await exists(current))
    if (isThere && !force) {
      // Must not be awaited: the forced check waits in the queue for this very turn to end. The
      // caller gets the present program now, and a later call gets the newer one.
      if (Date.now() - (state.checkedAt ?? 0) > DAY_MS) this.ensure(true).catch(() => {})
      return current
    }
    try {
      const tag = await this.#latest()
      const path = this.#place(tag, asset)
      if (!(await exists(path))) await this.#install(tag, asset, path)
      // Written after the install, so the state names a release only once its program is in place.
      await writeFileAtomic(this.#stateFile, JSON.stringify({ version: tag, checkedAt: Date.now() }))
      return path
    } catch (error) {
      // An older one serves better than none.
      if (isThere) return current
      const why = reasonOf(brokenOff("yt-dlp", error))
      throw new Failure("unsupported", `Could not install yt-dlp, which media downloads use: ${why}`, {
        advice: "Call again in a minute, or ask the user for the file.",
      })
    }
  }

  get #stateFile(): string {
    return join(this.#uses.folder, "yt-dlp.json")
  }

  #place(tag: string, asset: string): string {
    // 2026.12.01 stays as it is, while a/b becomes a_b, so a tag is always one folder deep.
    // versionOf reads the release back from that folder.
    return join(this.#uses.folder, tag.replace(/[^\w.-]/g, "_"), asset)
  }

  #asset(): string {
    const { platform, arch } = this.#uses
    const isArm = arch === "arm64"
    if (platform === "darwin") return "yt-dlp_macos"
    if (platform === "linux") return isArm ? "yt-dlp_linux_aarch64" : "yt-dlp_linux"
    if (platform === "win32") return isArm ? "yt-dlp_arm64.exe" : "yt-dlp.exe"
    throw new Failure("unsupported", `media downloads are not supported on ${platform}.`)
  }

  async #latest(): Promise<string> {
    // The redirect itself is the answer: a location ending in /tag/2026.12.01 gives the tag
    // 2026.12.01, so it must not be followed.
    const reply = await this.#uses.fetch(`${RELEASES}/latest`, {
      redirect: "manual",
      // Whoever comes next waits for this, also with a program that is there.
      signal: AbortSignal.timeout(LATEST_WITHIN_MS),
    })
    await reply.body?.cancel()
    const tag = decodeURIComponent(reply.headers.get("location")?.split("/").at(-1) ?? "")
    // A tag of dots alone would pass through #place unchanged and point at the folder itself or
    // its parent.
    if (!tag || /^\.+$/.test(tag)) throw new Error("could not read the latest yt-dlp release")
    return tag
  }

  async #install(tag: string, asset: string, path: string): Promise<void> {
    const sums = await (await this.#file(tag, "SHA2-256SUMS")).text()
    // Each line holds a digest and a file name. The name must match in full, so the sum of
    // yt-dlp_linux_aarch64 isn't taken for yt-dlp_linux.
    const expected = sums
      .split("\n")
      .map((line) => line.trim().split(/\s+/))
      .findLast(([digest = "", name]) => name === asset && /^[0-9a-f]{64}$/i.test(digest))?.[0]
    if (!expected) throw new Error(`no checksum for ${asset} in ${tag}`)
    // Written under a temporary name and moved only after its sum matches, because #ensureNow
    // takes any file at the final path for an installed one.
    const program = tempPath(join(this.#uses.folder, asset))
    await makeFolder(this.#uses.folder)
    const { body } = await this.#file(tag, asset)
    try {
      const { sum } = await receive(body!, program)
      if (sum !== expected.toLowerCase()) throw new Error(`checksum mismatch for ${asset}`)
      // Made executable before the move, so it can run from the moment it appears.
      await chmod(program, 0o755)
      await makeFolder(dirname(path))
      await moveOver(program, path)
    } finally {
      // After a successful move there is nothing left to remove, which force allows; after a
      // failure this clears the partial file.
      await rm(program, { force: true })
    }
    log("info", `[yt-dlp] installed ${tag}`)
  }

  async #file(tag: string, name: string): Promise<Response> {
    const reply = await this.#uses.fetch(`${RELEASES}/download/${encodeURIComponent(tag)}/${name}`)
    if (reply.ok) return reply
    await reply.body?.cancel()
    throw new Error(`HTTP ${reply.status}`)
  }
}

/** A release's name, as its folder has it. */
export const versionOf = (program: string) => basename(dirname(program))
