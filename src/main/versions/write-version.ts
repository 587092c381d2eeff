import { lstat, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { Failure } from "../../shared/failure"
import { RECORDS_FILE } from "../../shared/publish/job"
import { ConflictError, type Rewrite } from "../files/changes/rewrites"
import { ifMissing, ifUnreadable } from "../files/if-missing"
import { sameFile } from "../files/paths"
import { ownFile, ownFolder, readOwn } from "../files/project/own-files"
import { writeFileAtomic } from "../files/writing/write-file"
import { linksInto, replaceWithLink } from "../library/footage-store/links"
import { type Relinked, relink } from "../library/footage-store/relink"
import { storedFiles } from "../library/footage-store/store"
import { readLibrary } from "../library/manifest/read-library"
import { withLasting } from "../projects/lasting-settings"
import type { Projects } from "../projects/projects"
import { mayBeCutShort, readTracked, trackable } from "../projects/source/tracked-files"
import type { Texts } from "./history/objects"
import type { Repo } from "./history/repo"

/** Lands with the texts of a version, and names it until its footage has come after them. */
const FOOTAGE_DUE = ".pelmor/footage-due"

export interface VersionWritten extends Relinked {
  /** The text files that were written or removed. */
  written: string[]
}

/**
 * Makes the project what it was in a version: its texts, all or none, and then the footage that they play. Whatever the
 * current version does not hold, since it was written after that was saved, stays.
 */
export async function writeVersion(
  projects: Projects,
  project: string,
  repo: Repo,
  version: string,
): Promise<VersionWritten> {
  const { dir } = repo
  const now = await repo.filesOf((await repo.head())!, (await readTracked(dir)).files)
  const then = await spelledAsNow(dir, await repo.filesOf(version, now), now)
  const rewrites = planRewrites(now, then)
  const links = await linksInTheWay(dir, rewrites)
  try {
    for (const { path, text } of rewrites) {
      if (!links.has(path)) continue
      await ownFolder(dir, dirname(path))
      await writeFileAtomic(join(dir, path), text!)
    }
    const others = rewrites.filter(({ path }) => !links.has(path))
    const due = { path: FOOTAGE_DUE, expect: null, text: version }
    if (others.length > 0) await projects.rewrite(project, [due, ...others])
  } catch (error) {
    for (const [path, bytes] of links) await replaceWithLink(join(dir, path), bytes)
    throw nothingChanged(
      error instanceof ConflictError
        ? `${error.path} changed on disk while the version was being written`
        : (error as Error).message.replace(/\.$/, ""),
    )
  }
  const footage = await relink(dir, then.get("assets.yml"))
  await rm(await ownFile(dir, FOOTAGE_DUE), { force: true })
  const written = rewrites.map(({ path }) => path)
  if (footage.relinked.length > 0 || written.some((path) => path.startsWith("assets/"))) {
    await readLibrary(dir)
    projects.emit("assets", project)
  }
  return { written, ...footage }
}

/** Brings the footage of a version that the app was writing when it ended. */
export async function bringDueFootage(repo: Repo): Promise<boolean> {
  const version = await readOwn(repo.dir, FOOTAGE_DUE)
  if (version === null) return false
  const manifest = await repo.textOf(version, "assets.yml").catch(ifUnreadable(null))
  // The next start tries again.
  if (manifest === null) return false
  const { relinked } = await relink(repo.dir, manifest)
  await rm(await ownFile(repo.dir, FOOTAGE_DUE), { force: true })
  return relinked.length > 0
}

/** What brings the texts of now back to those of then. */
export function planRewrites(now: Texts, then: Texts): Rewrite[] {
  // What the limits kept out of a version was there all the same.
  const isWhole = !mayBeCutShort(then)
  return [...new Set([...now.keys(), ...then.keys()])]
    .sort()
    .map((path) => ({ path, expect: now.get(path) ?? null, text: then.get(path) ?? null }))
    .filter(({ path, expect, text }) => path !== RECORDS_FILE && expect !== text && (text !== null || isWhole))
}

/**
 * The texts of a version that a project can have. On a disk that ignores case a file that was renamed in its case only
 * is still the same one, and keeps its new name.
 */
async function spelledAsNow(dir: string, held: Texts, now: Texts): Promise<Texts> {
  const spellings = new Map([...now.keys()].map((path) => [path.toLowerCase(), path]))
  const texts = new Map<string, string>()
  for (const [path, text] of held) {
    // A history that came with a received project may name any path.
    if (!trackable(path)) continue
    const other = now.has(path) ? undefined : spellings.get(path.toLowerCase())
    const name = other && (await sameFile(join(dir, other), join(dir, path))) ? other : path
    texts.set(name, path === "package.json" ? withIdentity(text, now.get(path)) : text)
  }
  return texts
}

/**
 * Whichever film it goes back to, a project stays itself: its chats and exports know it by its id, a copy has the versions
 * of the project that it was made from, and a video that waits on a channel goes on waiting.
 */
const withIdentity = (then: string, now: string | undefined) =>
  now === undefined ? then : withLasting(then, now, ["publish"])

/**
 * The stored bytes of links to footage that stand where a text has to come back: there they are safe, so the text may
 * take the link's place. Of anything else that stands there no version has a copy.
 */
async function linksInTheWay(dir: string, rewrites: readonly Rewrite[]): Promise<Map<string, string>> {
  const links = new Map<string, string>()
  const stored = await storedFiles(dir)
  const storedAt = linksInto(stored)
  for (const { path, expect } of rewrites) {
    const abs = join(dir, path)
    if (expect !== null || !(await lstat(abs).catch(ifMissing(undefined)))) continue
    const bytes = stored.get((await storedAt(abs)) ?? "")
    if (!bytes) {
      throw new Failure(
        "failed",
        `Nothing was changed: ${path} is too large, no text or a link now, so no version would keep it. Move or rename it and try again; every version is still kept.`,
      )
    }
    links.set(path, bytes)
  }
  return links
}

function nothingChanged(why: string): Failure {
  return new Failure("failed", `Nothing was changed: ${why}. Try again; every version is still kept.`)
}
