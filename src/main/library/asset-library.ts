import { lstat, realpath, rm } from "node:fs/promises"
import { dirname, isAbsolute, join } from "node:path"
import { invalidInput } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import {
  type Asset,
  type AssetRights,
  type BinRequest,
  type Library,
  notListed,
  replaced,
} from "../../shared/media/library"
import type { EditResult, SetEdit } from "../../shared/source/edits"
import { sentenceOf } from "../../shared/text/plain-words"
import { within } from "../../shared/within"
import { standingAt, stillStands } from "../files/content/file-version"
import { isBelow, makeFolder } from "../files/paths"
import { requireFolder } from "../files/project/missing-folder"
import { serial } from "../files/serial"
import type { ProjectLibrary } from "../projects/events"
import type { Projects } from "../projects/projects"
import { newRecordId } from "../registry/record-id"
import { linksOf } from "./footage-store/library"
import { LinkWatch } from "./links/link-watch"
import { linkedFolderOf, wholeFolders } from "./links/linked-folder"
import { linkUnderFreeNames } from "./links/place-link"
import { foundIn, lengthNote, type RelinkedFile, relinkFile } from "./links/relink-file"
import { changeBins } from "./manifest/bins"
import {
  type LibraryStep,
  renameRecords,
  restoreSort,
  type StepSide,
  sortLabel,
  sortStep,
} from "./manifest/library-step"
import { type Manifest, withRecord } from "./manifest/manifest"
import {
  CHANGED_WITHIN_MS,
  changeManifest,
  dismiss,
  type ManifestChange,
  type ManifestWritten,
  readLibrary,
} from "./manifest/read-library"
import { entryOf, entryTurn, moveAssets, pathInLibrary, renamedPath } from "./move-asset"
import type { AssetRecords } from "./sources"

/** Whoever looks at the library sees something at once, and the rest of thousands of new files bit by bit. */
const LISTED_WITHIN_MS = 1000
const MORE_AFTER_MS = 3000

export interface Credits {
  credits: ({ path: string } & AssetRights)[]
  /** The files whose rights nobody knows. */
  unknown: string[]
  /** What an export owes, a line for each file. */
  text: string
}

export const creditLine = ({ path, attribution, creator, license }: { path: string } & AssetRights): string =>
  attribution ?? `${path} by ${creator ?? "unknown"} (${license})`

/** An element that plays a file by its library path. */
export type AssetUse = Pick<SetEdit, "source" | "keyed">

/** The media of every project: what there is, how it is sorted, and what lies outside of the project. */
export class AssetLibrary implements ProjectLibrary, AssetRecords {
  readonly #watches = new Map<string, LinkWatch>()
  /** The projects that will hear of more. */
  readonly #awaited = new Set<string>()

  /** The library path that a file got last, by its project and the path that it had. */
  readonly #renamed = new Map<string, string>()

  /** Hears what people bring into a project from elsewhere. Set by the app. */
  linked: (project: string, targets: readonly string[]) => Promise<void> = async () => {}

  constructor(
    readonly projects: Projects,
    readonly trash: (path: string) => Promise<void>,
  ) {}

  async assets(project: string, patienceMs = LISTED_WITHIN_MS): Promise<Library> {
    const { id, dir } = this.projects.get(project)
    // Reading what is in new files would hold up the links to the others.
    await importTurn(dir, async () => {})
    const { library, targets, pending } = await readLibrary(dir, patienceMs)
    void this.#watches.get(id)?.set(targets)
    if (pending && !this.#awaited.has(id)) {
      this.#awaited.add(id)
      void within(MORE_AFTER_MS, pending.more).then(() => {
        this.#awaited.delete(id)
        this.#changed(id)
      })
    }
    return library
  }

  // Sorting, and what people note of a file

  /** Gives the id of a new bin. */
  async changeBins(project: string, request: BinRequest): Promise<string | undefined> {
    const id = request.kind === "create" ? (request.id ?? newRecordId()) : undefined
    const op = request.kind === "create" ? { ...request, id: id! } : request
    await this.sortLibrary(project, sortLabel(request.kind), (manifest) => changeBins(manifest, op))
    return id
  }

  /** A blank value takes the field away. */
  async setAssetLog(project: string, path: string, field: string, value: string): Promise<void> {
    await this.sortLibrary(project, `Log ${field}`, (manifest) =>
      withRecord(manifest, path, (record) => {
        const { [field]: _, ...others } = isRecord(record.log) ? record.log : {}
        if (value.trim() !== "") return { ...record, log: { ...(record.log as object), [field]: value } }
        if (Object.keys(others).length > 0) return { ...record, log: others }
        const { log: __, ...unlogged } = record
        return unlogged as typeof record
      }),
    )
  }

  /** Changes how the library is sorted, as one undo step. */
  async sortLibrary(project: string, label: string, change: ManifestChange): Promise<void> {
    const sort = async (): Promise<LibraryStep | undefined> => {
      let step: LibraryStep | undefined
      await this.#change(project, (manifest) => {
        const next = change(manifest)
        const sorted = sortStep(manifest, next)
        step = sorted && { sort: sorted }
        return next
      })
      return step
    }
    await this.projects.edit(project, [], { label, changeLibrary: sort })
  }

  /** `agent` marks what an agent entered, which needs not be told of it. */
  async setAssetRights(
    project: string,
    path: string,
    rights: AssetRights,
    { agent = false }: { agent?: boolean } = {},
  ): Promise<void> {
    await this.#change(project, (manifest) => withRecord(manifest, path, (record) => ({ ...record, rights })), agent)
  }

  /** What is owed stays owed while a file is away. */
  async credits(project: string): Promise<Credits> {
    const { assets } = await this.assets(project, Number.POSITIVE_INFINITY)
    const credits = assets.flatMap(({ path, rights }) => (rights ? [{ ...rights, path }] : []))
    const owed = credits.filter(({ attributionRequired }) => attributionRequired === true)
    return {
      credits,
      unknown: credits.filter(({ license }) => license === "unknown").map(({ path }) => path),
      text: owed.map(creditLine).join("\n"),
    }
  }

  // Files

  /**
   * Links files and folders into the library, where they lie now; gives their library paths in the same order. What it
   * holds already is not listed twice.
   */
  async linkAssets(project: string, targets: readonly string[], folder = ""): Promise<string[]> {
    const record = this.projects.get(project)
    const { id, dir } = record
    const holder = folder.replace(/^\/+|\/+$/g, "")
    if (!targets.every((target) => isAbsolute(target))) {
      throw invalidInput("The file to import must be an absolute path")
    }
    const link = async () => {
      const into = holder ? await entryOf(dir, holder, `${holder} would be outside the project`) : join(dir, "assets")
      await makeFolder(into)
      const known = await linksOf(dir)
      const paths = new Map<string, string | undefined>()
      for (const target of targets) {
        paths.set(target, (await pathInLibrary(dir, target)) ?? known.get(await realpath(target)))
      }
      const fresh = [...paths].flatMap(([target, path]) => (path === undefined ? [target] : []))
      try {
        const names = await linkUnderFreeNames(into, fresh, dir)
        for (const [i, target] of fresh.entries()) paths.set(target, holder ? `${holder}/${names[i]}` : names[i])
        await this.linked(id, targets)
        return targets.map((target) => paths.get(target)!)
      } finally {
        this.#changed(id)
      }
    }
    return importTurn(dir, async () => {
      await requireFolder(record, "nothing was imported")
      for (const target of targets) await requireOther(dir, target)
      return entryTurn(dir, link)
    })
  }

  /** Points a file that is away, or linked, at where it is now. Its path stays, and all that is known of it. */
  async relinkAsset(project: string, path: string, target: string): Promise<RelinkedFile> {
    const { id, dir } = this.projects.get(project)
    const library = await this.assets(project, CHANGED_WITHIN_MS)
    const { asset, place, link } = await relinkFile(dir, library, { path, target })
    await this.linked(id, [place])
    this.#changed(id)
    const note = await lengthNote(asset, target)
    const away = library.assets.filter((other) => other.offline && !`${other.path}/`.startsWith(`${link}/`))
    return { path, ...(note && { note }), others: await foundIn(dirname(place), away) }
  }

  /** Does so with the others that were found beside the first one. */
  async relinkOthers(project: string, others: RelinkedFile["others"]): Promise<void> {
    const { id, dir } = this.projects.get(project)
    const library = await this.assets(project, CHANGED_WITHIN_MS)
    try {
      await importTurn(dir, async () => {
        for (const other of others) await relinkFile(dir, library, other)
        await this.linked(
          id,
          others.map(({ target }) => target),
        )
      })
    } finally {
      this.#changed(id)
    }
  }

  /**
   * Removes links, whose files stay where they lie, and moves files of the project itself to the trash. Each goes or
   * stays by itself: gives why some have stayed.
   */
  async removeAssets(project: string, paths: readonly string[]): Promise<string[]> {
    const { id, dir } = this.projects.get(project)
    const failures: string[] = []
    const remove = async (path: string): Promise<string[]> => {
      try {
        const folder = await linkedFolderOf(dir, path)
        const way = folder ? `. Select all files of ${folder}, which is linked, to remove them together` : ""
        const entry = await entryOf(dir, path, `Refusing to remove ${path}: it really lives outside the project${way}`)
        const isLink = (await lstat(entry)).isSymbolicLink()
        const known = seen.get(path)
        if (known && !(await stillStands(entry, known))) throw replaced(path)
        await (isLink ? rm(entry) : this.trash(entry))
        return [path]
      } catch (error) {
        failures.push(sentenceOf(error))
        return []
      }
    }
    const seen = new Map(
      await Promise.all(paths.map(async (path) => [path, await standingAt(join(dir, "assets", path))] as const)),
    )
    const { assets } = await this.assets(project, CHANGED_WITHIN_MS)
    await entryTurn(dir, async () => {
      const removed: string[] = []
      for (const path of await wholeFolders(dir, paths, assets)) removed.push(...(await remove(path)))
      // A list with a mistake in it doesn't keep files from going.
      await dismiss(dir, removed).catch(() => {})
    })
    this.#changed(id)
    return failures
  }

  /** Gives a file another name or folder, and points the elements that play it there, as one undo step. */
  async renameAsset(
    project: string,
    from: string,
    wanted: string,
    uses: readonly AssetUse[] = [],
  ): Promise<{ path: string; edited: EditResult }> {
    const { id, dir } = this.projects.get(project)
    const to = renamedPath(from, wanted)
    const look = async () => {
      const [entry] = await Promise.all([from, to].map((path) => entryOf(dir, path, "Path leaves the library")))
      const seen = await standingAt(entry!)
      if (seen.length === 0) throw notListed(from)
      return seen
    }
    // The file as it is now, but the step in the order of the calls: the last name is the one that is meant.
    const looked = look()
    looked.catch(() => {})
    const edits = uses.map(({ source, keyed }): SetEdit => ({ kind: "set", source, keyed, props: { src: to } }))
    const edited = await this.projects.edit(project, edits, {
      label: "Rename asset",
      changeLibrary: async (): Promise<LibraryStep> => {
        const seen = await looked
        // The project itself may have another name by now.
        const { dir } = this.projects.get(id)
        // Whoever mends a typo at once names the file as it was before the first rename.
        const key = `${id}:${from}`
        const next = this.#renamed.get(key)
        const isMoved = next !== undefined && (await stillStands(join(dir, "assets", next), seen))
        const renamed = { from: isMoved ? next : from, to }
        this.#note(id, await moveAssets(dir, [{ ...renamed, seen }]))
        this.#renamed.set(key, to)
        return { renamed }
      },
    })
    this.#changed(id)
    return { path: to, edited }
  }

  // What other parts of the app ask

  watch(project: string, changed: () => void): { close(): void } {
    const { id } = this.projects.get(project)
    const watch = new LinkWatch(changed)
    this.#watches.set(id, watch)
    void this.assets(id).catch(() => {})
    return {
      close: () => {
        watch.close()
        if (this.#watches.get(id) === watch) this.#watches.delete(id)
      },
    }
  }

  async restore(project: string, steps: readonly unknown[], side: StepSide): Promise<void> {
    const { id, dir } = this.projects.get(project)
    const restored = (steps as LibraryStep[]).map(({ sort, renamed }) => ({
      sort,
      renamed: renamed && side === "before" ? { from: renamed.to, to: renamed.from } : renamed,
    }))
    const change: ManifestChange = (manifest) =>
      restored.reduce((now: Manifest, { sort, renamed }) => {
        const sorted = sort ? restoreSort(now, sort, side) : now
        return renamed ? renameRecords(sorted, renamed) : sorted
      }, manifest)
    const moves = restored.flatMap(({ renamed }) => renamed ?? [])
    this.#note(project, await moveAssets(dir, moves, change))
    this.#changed(id)
  }

  async sourceOf(project: string, id: string): Promise<string | undefined> {
    // Any other text is no content id, and reading thousands of files to learn that would take long.
    if (!/^[0-9a-f]{16}$/.test(id)) return undefined
    const { assets } = await this.assets(project, Number.POSITIVE_INFINITY)
    return assets.find((asset) => asset.id === id)?.source
  }

  async offline(project: string, src: string, path: string): Promise<Asset | undefined> {
    const { dir } = this.projects.get(project)
    const { assets } = await this.assets(project, CHANGED_WITHIN_MS)
    const isAsked = (asset: Asset) =>
      asset.path === src || asset.source === path || join(dir, "assets", asset.path) === path
    return assets.find((asset) => asset.offline && isAsked(asset))
  }

  async #change(project: string, change: ManifestChange, isAgent = false): Promise<void> {
    const record = this.projects.get(project)
    await requireFolder(record, "its library was not changed")
    const written = await changeManifest(record.dir, change)
    if (!isAgent) this.#note(project, written)
    this.#changed(record.id)
  }

  /** An agent at work on the list hears of the person's changes. */
  #note(project: string, { before, after }: ManifestWritten): void {
    if (before === after) return
    this.projects.state(project).userEdits.record({ file: "assets.yml", before, after, source: "editor" })
  }

  #changed(id: string): void {
    this.projects.emit("assets", id)
  }
}

const importTurn = <T>(dir: string, work: () => Promise<T>) => serial(`${dir}#import`, work)

/** A folder that holds the project would list the library in itself. */
async function requireOther(dir: string, target: string): Promise<void> {
  const [project, folder] = await Promise.all([dir, target].map((path) => realpath(path)))
  if (!isBelow(folder!, project!)) return
  throw invalidInput(`${target} holds this project itself. Import the folders in it that hold the film's media.`)
}
