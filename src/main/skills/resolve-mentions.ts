/*
 * Turns the mentions in a workspace's texts into paths on disk, and lists what an editor can offer
 * for mentioning there. For the first, resolveMentions hands each distinct mention to the finder
 * of its kind in FIND, and mentionLine words the result for an agent. For the second,
 * mentionCandidates goes the other way, from skills, assets and Markdown files to the text to
 * insert. A mention that leads nowhere comes back as broken with a reason instead of throwing, so
 * that the others still resolve.
 */
import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import type { LibraryScope } from "../../shared/media/src-name"
import { beginningOf } from "../../shared/text/beginning"
import {
  canBeMentioned,
  type Mention,
  type MentionCandidate,
  type MentionKind,
  uniqueMentions,
} from "../../shared/text/mentions"
import { ifUnreadable, ifUnusable } from "../files/if-missing"
import { isBelow } from "../files/paths"
import { libraryFile } from "../library/library-file"
import { listLibrary } from "../library/scoped/list-library"
import type { WorkspaceRecord } from "../registry/registry"
import { sharedPaths, workspacePaths } from "../workspaces/workspace-files"
import type { SkillEntry } from "./catalog"
import type { Skills } from "./skills"

// What the mentions of a workspace's texts stand for, and what can be mentioned there.

export interface ResolvedMention {
  /** As written. */
  raw: string
  kind: MentionKind
  /** Absent when it is broken. */
  path?: string
  /**
   * Comes with a note that says why.
   */
  broken?: true
  note?: string
}

export interface MentionPlaces {
  /** The projects folder. */
  root(): string
  workspace(id: string): WorkspaceRecord
  skills: Pick<Skills, "catalog">
  /** Of the project whose own skills count, too. */
  projectDir?: string
}

/**
 * How many folders deep the search goes: a/b/x.md is found, a/b/c/x.md isn't.
 */
const MD_DEPTH = 2
const MD_MAX = 200
const SKIPPED = new Set(["node_modules", ".git", "assets", "exports", "renders", ".cache"])
const DETAIL_LENGTH = 90

export async function resolveMentions(
  places: MentionPlaces,
  workspace: string,
  ...texts: readonly string[]
): Promise<ResolvedMention[]> {
  const { dir } = places.workspace(workspace)
  const whose = { workspaceDir: dir, projectDir: places.projectDir }
  const mentions = uniqueMentions(...texts)
  // The catalog is read only if some mention needs it, and then once for them all.
  const skills = mentions.some(({ kind }) => kind === "skill") ? await places.skills.catalog(whose) : []
  const roots = { workspace: workspacePaths(dir).assets, shared: sharedPaths(places.root()).assets }
  return Promise.all(
    mentions.map(async (mention): Promise<ResolvedMention> => {
      const { raw, kind } = mention
      return { raw, kind, ...(await FIND[kind](mention, { dir, roots, skills })) }
    }),
  )
}

/** One line of what an agent reads. */
export function mentionLine({ raw, path, note, broken }: ResolvedMention): string {
  if (broken) return `${raw}: broken, ${note}. Tell the user rather than guess.`
  return `${raw}: ${path}${note ? ` (${note})` : ""}`
}

interface Around {
  dir: string
  roots: Record<LibraryScope, string>
  skills: readonly SkillEntry[]
}

type Found = Pick<ResolvedMention, "path" | "broken" | "note">

const broken = (note: string): Found => ({ broken: true, note })

const FIND: Record<MentionKind, (mention: Mention, around: Around) => Found | Promise<Found>> = {
  skill({ target }, { skills }) {
    // The catalog has already settled which scope wins for a name, so there is nothing to choose
    // here.
    const skill = skills.find(({ name }) => name === target)
    return skill ? { path: skill.path, note: `${skill.scope} skill` } : broken("no skill has this name")
  },
  async asset({ target }, { roots }) {
    // Split at the first colon: workspace:logos/mark.png gives the scope workspace and the path
    // logos/mark.png, and later colons stay in the path.
    const colon = target.indexOf(":")
    const scope = target.slice(0, colon) as LibraryScope
    const path = await libraryFile(roots[scope], scope, target.slice(colon + 1)).catch(ifUnusable(undefined))
    return path && (await isFile(path)) ? { path } : broken("no such file in the library")
  },
  async file({ target }, { dir }) {
    // The workspace's folder comes first, then its data folder, whose files mentionCandidates
    // offers without their .pelmor/ prefix.
    for (const folder of [dir, workspacePaths(dir).data]) {
      const path = join(folder, target)
      // Checked after join has resolved the dots, so notes/../../../etc/passwd.md is caught before
      // the disk is asked. It ends the search instead of going on, because ../x.md taken from the
      // data folder would land inside the workspace again.
      if (!isBelow(dir, path)) break
      if (await isFile(path)) return { path }
    }
    return broken("no such file in the workspace folder")
  },
}

const isFile = (path: string) => stat(path).then((entry) => entry.isFile(), ifUnreadable(false))

/** What editors offer behind "#" and "@": only what reads back as it was picked. */
export async function mentionCandidates(places: MentionPlaces, workspace: string): Promise<MentionCandidate[]> {
  const { dir, name } = places.workspace(workspace)
  // Each source falls back to an empty list by itself, so one unreadable folder doesn't cost the
  // editor the other offers.
  const [skills, own, shared, texts] = await Promise.all([
    places.skills.catalog({ workspaceDir: dir, projectDir: places.projectDir }).catch(ifUnreadable([])),
    listLibrary(workspacePaths(dir).assets, "workspace").catch(ifUnreadable([])),
    listLibrary(sharedPaths(places.root()).assets, "shared").catch(ifUnreadable([])),
    markdownIn(dir),
  ])
  const assets = [
    ...own.map((asset) => ({ asset, where: name })),
    ...shared.map((asset) => ({ asset, where: "shared" })),
  ]
  const all: MentionCandidate[] = [
    ...skills.map(({ name, description }) => ({
      kind: "skill" as const,
      insert: name,
      detail: beginningOf(description, DETAIL_LENGTH),
    })),
    ...assets.map(({ asset, where }) => ({
      kind: "asset" as const,
      insert: asset.path,
      detail: `${asset.kind} · ${where} assets`,
    })),
    ...texts.map((path) => {
      // .pelmor/brief.md is inserted as brief.md, which the file finder looks up in the data
      // folder.
      const own = path.startsWith(".pelmor/") ? path.slice(".pelmor/".length) : undefined
      return { kind: "file" as const, insert: own ?? path, detail: own ? "workspace file" : "markdown" }
    }),
  ]
  return all.filter(canBeMentioned)
}

/** The texts of a workspace's folder, nearest first. */
async function markdownIn(dir: string): Promise<string[]> {
  const found: string[] = []
  await walk("", 0)
  return found

  async function walk(within: string, depth: number): Promise<void> {
    const entries = await readdir(join(dir, within), { withFileTypes: true }).catch(ifUnreadable([]))
    for (const entry of entries) {
      // Checked before each push, so the list can't pass the limit. Folders still waiting then
      // stop at their first entry.
      if (found.length === MD_MAX) return
      // Entries of readdir don't follow links, so linked files and folders are neither file nor
      // directory here, and the walk can't run in circles.
      if (entry.isFile() && /\.md$/i.test(entry.name)) found.push(within + entry.name)
    }
    if (depth === MD_DEPTH) return
    // Subfolders come after all the files of this folder, so the limit cuts off deeper files
    // before those beside it.
    for (const entry of entries.filter((entry) => entry.isDirectory())) {
      const isHidden = entry.name.startsWith(".") && entry.name !== ".pelmor"
      if (!isHidden && !SKIPPED.has(entry.name)) await walk(`${within}${entry.name}/`, depth + 1)
    }
  }
}
