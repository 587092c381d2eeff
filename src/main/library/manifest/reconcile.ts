import { join } from "node:path"
import { isDeepStrictEqual } from "node:util"
import { isRecord } from "../../../shared/is-record"
import { ASSET_KINDS, type AssetProbe, kindOf } from "../../../shared/media/assets"
import type { Asset, AssetRights, Library } from "../../../shared/media/library"
import { sha1 } from "../../files/content/sums"
import { readBins } from "./bins"
import type { Facts } from "./facts"
import type { Heritage } from "./heritage"
import { renameRecords } from "./library-step"
import { type AssetRecord, type Manifest, recordsOf } from "./manifest"
import { type DeadLink, type Folder, type Found, recordedSource, type Walk } from "./walk"

// Brings what is on record in step with what is on disk. The disk says which files there are; what a person entered
// stays with each file, wherever it goes.

interface Disk extends Pick<Walk, "folders" | "offline"> {
  files: ReadonlyMap<Found, Facts>
}

interface Reconciled {
  manifest: Manifest
  library: Library
}

/** Splits the records without a file: those that can't be reached now, and those whose file has gone. */
export function withoutFile(manifest: Manifest, { files, offline }: Pick<Disk, "files" | "offline">) {
  const found = new Set(Array.from(files.keys(), ({ path }) => path))
  const missing = [...recordsOf(manifest).values()].filter(({ path }) => !found.has(path))
  const isAway = unreachable(offline)
  return { away: missing.filter(({ path }) => isAway(path)), gone: missing.filter(({ path }) => !isAway(path)) }
}

/**
 * Links that lead nowhere now can't be told by their bytes, so one that somebody moved is known by where it leads: the
 * records go with it.
 */
export function followLinks(manifest: Manifest, links: readonly DeadLink[]): Manifest {
  const records = [...recordsOf(manifest).values()]
  const listed = new Set([...records, ...foldersOf(manifest)].map(({ path }) => path))
  const places = new Map([...records, ...foldersOf(manifest)].map(({ path, source }) => [source, path]))
  const standing = new Set(links.map(({ path }) => path))
  return links.reduce((followed, { path: to, target }) => {
    const from = places.get(target)
    return from === undefined || listed.has(to) || standing.has(from) ? followed : renameRecords(followed, { from, to })
  }, manifest)
}

/**
 * `assets` is the full path of the library. Where the bytes of some files are still to be read, any of them may be one
 * that was moved: until then no record goes.
 */
export function reconcile(
  prior: Manifest,
  disk: Disk,
  heritage: ReadonlyMap<Found, Heritage>,
  assets: string,
): Reconciled {
  const records = recordsOf(prior)
  const { away, gone } = withoutFile(prior, disk)
  const bins = readBins(prior)
  const isBin = new Set(bins.map(({ id }) => id))
  const isAway = unreachable(disk.offline)

  const here = Array.from(disk.files, ([file, facts]) => ({
    file,
    record: recordOf(file, facts, records.get(file.path), heritage.get(file)),
  }))
  const offline = away.map((record) => (record.state === "missing" ? record : { ...record, state: "missing" }))
  const isAllKnown = Array.from(disk.files.values()).every(({ id }) => id !== undefined)
  const listedFolders = new Set(disk.folders.map(({ path }) => path))
  const folders = [...disk.folders, ...foldersOf(prior).filter(({ path }) => isAway(path) && !listedFolders.has(path))]

  const next = {
    ...prior,
    version: 1,
    folders,
    assets: [...here.map(({ record }) => record), ...offline, ...(isAllKnown ? [] : gone)],
  }
  return {
    // Whoever wrote the list by hand keeps their way of writing it while it says the same.
    manifest: isDeepStrictEqual(next, prior) ? prior : next,
    library: {
      folders: folders.map(({ path }) => path),
      assets: [
        ...here.map(({ file, record }) => listed(record, isBin, file.source, Math.round(file.mtime))),
        ...offline.map((record): Asset => {
          const source = typeof record.source === "string" ? record.source : join(assets, record.path)
          const modified = typeof record.mtime === "number" ? record.mtime : undefined
          return { ...listed(record, isBin, source, modified), offline: true }
        }),
      ],
      bins,
    },
  }
}

function foldersOf({ folders }: Manifest): Folder[] {
  const isFolder = (folder: unknown) => isRecord(folder) && typeof folder.path === "string"
  return Array.isArray(folders) ? folders.filter(isFolder) : []
}

function recordOf(
  file: Found,
  { id, kind, probed }: Facts,
  prior: AssetRecord | undefined,
  inherited: Heritage | undefined,
): AssetRecord {
  const { path, size } = file
  const source = recordedSource(file)
  // Going back to a version writes texts anew, and a copy of a project is new as a whole: neither changes a file.
  const isSame = id !== undefined && prior?.id === id && prior.size === size
  const isListed = prior?.state === "ready" && prior.kind === kind && prior.source === source
  if (isSame && isListed && prior.probed === probed && !inherited) return prior

  const { bin, log, rights } = { ...inherited, ...prior }
  const record = {
    ...prior,
    ...(bin !== undefined && { bin }),
    ...(log !== undefined && { log }),
    id,
    path,
    source,
    kind,
    state: "ready",
    size,
    mtime: isSame && prior.mtime !== undefined ? prior.mtime : Math.round(file.mtime),
    probed,
    ...(rights !== undefined && { rights }),
  }
  // What is still to be read isn't written, and is looked for the next time.
  for (const key of ["id", "source", "probed"] as const) if (record[key] === undefined) delete record[key]
  return isDeepStrictEqual(record, prior) ? (prior as AssetRecord) : record
}

function listed(record: AssetRecord, isBin: ReadonlySet<string>, source: string, modified: number | undefined): Asset {
  const { id, path, size, bin, probed, rights, log } = record
  return {
    id: typeof id === "string" ? id : sha1(`offline:${path}`).slice(0, 16),
    path,
    source,
    kind: ASSET_KINDS.find((kind) => kind === record.kind) ?? kindOf(path),
    ...(typeof size === "number" && { size }),
    ...(modified !== undefined && { modified }),
    ...(isRecord(probed) && { probed: probed as AssetProbe }),
    ...(isRecord(rights) && { rights: rights as unknown as AssetRights }),
    ...(typeof bin === "string" && isBin.has(bin) && { bin }),
    ...(isRecord(log) && { log: textsOf(log) }),
  }
}

/** Someone who notes scene 12 by hand writes a number. */
function textsOf(log: Record<string, unknown>): Record<string, string> {
  return Object.fromEntries(Object.entries(log).map(([field, value]) => [field, String(value ?? "")]))
}

/** Tells whether a path lies in one of the places that can't be read. */
function unreachable(places: readonly string[]): (path: string) => boolean {
  const offline = new Set(places)
  const isAway = (path: string): boolean =>
    offline.has(path) || (path !== "" && isAway(path.slice(0, Math.max(0, path.lastIndexOf("/")))))
  return isAway
}
