import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { type ChangesItem, newItemId } from "../../../shared/chat/transcript"
import { Failure, invalidInput } from "../../../shared/failure"
import type { Rewrite } from "../../files/rewrites"
import { serial } from "../../files/serial"
import { writeFileAtomic } from "../../files/write-file"
import { harnessLabel } from "../../harness/harnesses"
import { log } from "../../log/log"
import type { Projects } from "../../projects/projects"
import type { Versions } from "../../versions/versions"
import type { Chat, ChatStore } from "../chat-store"
import type { Turn } from "../turn"
import { patchOf, summarize } from "./line-changes"
import { compare, type FileVersions, type Snapshot, snapshot } from "./snapshot"

export type ChangesAction = "keep" | "undo" | "redo"

/** A project as a turn found it. */
export interface TurnStart {
  projectId: string
  /** What the turn was asked, as a title. */
  asked: string
  /** Where the log of the person's edits stood. */
  editSeq: number
  /** Settles when the two below are there, or can't be had. */
  ready: Promise<void>
  /** The version that holds the person's work until then. */
  base?: string
  texts?: Snapshot
}

interface StoredChanges {
  projectId: string
  files: FileVersions[]
}

interface CheckpointsPlace {
  store: ChatStore
  projects: Projects
  versions: Versions
}

const ID = /^[\w-]+$/
const notChanges = () => invalidInput("That is not a turn's changes.")

/** What each turn changed in a project, to be kept, undone and redone as one. */
export class Checkpoints {
  constructor(private readonly place: CheckpointsPlace) {}

  /** Takes the project as it is, which the agent has to wait for; nothing for a turn without one. */
  begin(project: string | undefined, asked: string): TurnStart | undefined {
    const { projects, versions } = this.place
    const record = projects.records.find(({ id }) => id === project)
    if (!record) return undefined
    const { id, dir } = record
    projects.watch(id)
    const take = async () => {
      // It lets what the app is still writing land first.
      const request = { title: "Your edits before the agent's turn", kind: "auto", author: "You" } as const
      start.base = await versions.checkpoint(id, request).catch(failed("[versions] before a turn"))
      start.texts = await snapshot(dir).catch(failed("[agent] before a turn"))
    }
    const start: TurnStart = { projectId: id, asked, editSeq: projects.userEditSeq(id), ready: Promise.resolve() }
    start.ready = take()
    return start
  }

  /** Notes and shows what a turn changed, and gives it. A failure costs the card, never the turn. */
  async record(chat: Chat, { start }: Turn): Promise<FileVersions[]> {
    if (!start) return []
    try {
      return await this.#record(chat, start)
    } catch (error) {
      log("warn", `[agent] changes of chat ${chat.meta.id}: ${(error as Error).message}`, "agent")
      return []
    }
  }

  /** One after another: the second of two clicks finds what the first one did. */
  apply(chat: string, item: string, action: ChangesAction): Promise<ChangesItem> {
    return serial(`changes#${item}`, () => this.#apply(chat, item, action))
  }

  async #apply(chat: string, item: string, action: ChangesAction): Promise<ChangesItem> {
    const stored = action === "keep" ? undefined : await this.#stored(chat, item)
    const found = this.place.store.get(chat)
    const changes = await this.#item(found, item)
    return stored ? this.#putBack(found, changes, stored, action === "redo") : this.#keep(found, changes)
  }

  /** The unified diff of one file; null when it is too big to draw. */
  async diff(chat: string, item: string, path: string): Promise<{ patch: string | null }> {
    const { files } = await this.#stored(chat, item)
    const file = files.find((file) => file.path === path)
    if (!file) throw new Failure("not-found", `${path} is not one of this turn's changes.`)
    return { patch: patchOf(file) }
  }

  async #record(chat: Chat, start: TurnStart): Promise<FileVersions[]> {
    const { store, projects, versions } = this.place
    const { projectId, asked, editSeq } = start
    const { meta } = chat
    await start.ready
    const project = projects.records.find(({ id }) => id === projectId)
    if (!start.texts || !project || !store.holds(chat)) return []
    // Ids that the build puts into the source are no work of the agent: the version waits for them.
    const request = { title: asked, kind: "agent", author: harnessLabel(meta.harness), chat: meta.id } as const
    const version = await versions
      .checkpoint(projectId, { ...request, settled: true })
      .catch(failed("[versions] after a turn"))
    const after = await snapshot(project.dir, start.texts)
    const edited = projects.userEditedSince(projectId, editSeq)
    const changed = compare(start.texts, after)
    const isMixed = ({ path }: FileVersions) => edited === null || edited.has(path)
    const own = changed.filter((file) => !isMixed(file))
    const mixed = changed.filter(isMixed).map(({ path }) => path)
    if (own.length === 0 || !store.holds(chat)) return []

    const id = newItemId("c")
    await writeFileAtomic(this.#file(meta.id, id), JSON.stringify({ projectId, files: own } satisfies StoredChanges))
    const item: ChangesItem = {
      ...{ id, kind: "changes", projectId, files: summarize(own) },
      ...((start.texts.partial || after.partial) && { partial: true }),
      ...(mixed.length > 0 && { mixed }),
      ...(start.base && { base: start.base }),
      ...(version && { version }),
    }
    store.emit(chat, { type: "item.completed", item })
    return own
  }

  #keep(chat: Chat, changes: ChangesItem): ChangesItem {
    if (changes.undone) throw new Failure("conflict", "These changes were undone. Redo them first to keep them.")
    return changes.accepted ? changes : this.#show(chat, { ...changes, accepted: true })
  }

  /** Every file goes back to how the turn found it, or forward to how it left it; none if one holds anything else. */
  async #putBack(
    chat: Chat,
    { accepted: _, undone, ...changes }: ChangesItem,
    { projectId, files }: StoredChanges,
    isRedo: boolean,
  ): Promise<ChangesItem> {
    const { store, projects, versions } = this.place
    if (undone && !isRedo) throw new Failure("conflict", "This turn is already undone.")
    if (!undone && isRedo) throw new Failure("conflict", "This turn's changes are already in place.")
    if (store.isBusy(projectId)) {
      throw new Failure("busy", "Wait for the agent to finish, or stop it, before undoing a turn.")
    }
    const rewrites = files.map(({ path, before, after }): Rewrite => {
      return isRedo ? { path, expect: before, text: after } : { path, expect: after, text: before }
    })
    await projects.rewrite(projectId, rewrites)

    const { base, version } = changes
    const what = isRedo ? "redo" : "undo"
    if (base && version && base !== version) {
      const [from, to] = isRedo ? [base, version] : [version, base]
      const relinked = await versions.relinkTurn(projectId, from, to).catch(failed(`[versions] footage on ${what}`))
      if (relinked?.missing.length) {
        log("warn", `[versions] ${what}: no stored bytes for ${relinked.missing.join(", ")}`, "agent")
      }
    }
    const item = this.#show(chat, isRedo ? changes : { ...changes, undone: true })
    const title = `${isRedo ? "Redid" : "Undid"} the agent's changes to ${files.length} file${files.length === 1 ? "" : "s"}`
    await versions
      .save(projectId, { title, kind: what, author: "You", chat: chat.meta.id })
      .catch(failed(`[versions] after ${what}`))
    return item
  }

  #show(chat: Chat, item: ChangesItem): ChangesItem {
    this.place.store.emit(chat, { type: "item.completed", item })
    return item
  }

  async #item(chat: Chat, id: string): Promise<ChangesItem> {
    const { items } = await this.place.store.transcript(chat)
    const item = items.findLast((item) => item.id === id)
    if (item?.kind !== "changes") throw notChanges()
    return item
  }

  async #stored(chat: string, item: string): Promise<StoredChanges> {
    await this.place.store.ready
    const text = await readFile(this.#file(chat, item), "utf8").catch(() => "")
    if (text) return JSON.parse(text)
    throw new Failure("not-found", "This turn's files were not kept, so it can't be undone from the chat.")
  }

  #file(chat: string, item: string): string {
    if (!ID.test(item)) throw notChanges()
    return join(this.place.store.files.folder(chat), "changes", `${item}.json`)
  }
}

/** What can't be had is logged and done without. */
function failed(what: string): (error: Error) => undefined {
  return ({ message }) => void log("warn", `${what}: ${message}`, "agent")
}
