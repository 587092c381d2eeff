import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { ChatMeta } from "../../../shared/chat/chat"
import { notice } from "../../../shared/chat/event"
import { type ChangesItem, newItemId } from "../../../shared/chat/transcript"
import { Failure, invalidInput } from "../../../shared/failure"
import { counted } from "../../../shared/numbers"
import type { Rewrite } from "../../files/changes/rewrites"
import { ifMissing } from "../../files/if-missing"
import { readOwn } from "../../files/project/own-files"
import { serial } from "../../files/serial"
import { writeFileAtomic } from "../../files/writing/write-file"
import { sweepLeftovers } from "../../harness/drivers/codex/leftovers"
import { harnessLabel } from "../../harness/harnesses"
import { log } from "../../log/log"
import { besideLasting } from "../../projects/lasting-settings"
import type { Projects } from "../../projects/projects"
import { mayBeCutShort } from "../../projects/source/tracked-files"
import type { SaveRequest, Versions } from "../../versions/versions"
import type { Chat, ChatStore } from "../chat-store"
import type { Turn, TurnStart } from "../turn"
import { patchOf, summarize } from "./line-changes"
import { compare, type FileVersions, type Snapshot, snapshot } from "./snapshot"

export type ChangesAction = "keep" | "undo" | "redo"

interface TurnChanges extends Pick<TurnStart, "projectId" | "base"> {
  version?: string
  before: Snapshot
  after: Snapshot
  /** What the person edited meanwhile; null when that can't be told. */
  edited: ReadonlySet<string> | null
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
  begin(chat: Chat, project: string | undefined, asked: string): TurnStart | undefined {
    const { store, projects, versions } = this.place
    const record = projects.records.find(({ id }) => id === project)
    if (!record) return undefined
    const { id, dir } = record
    projects.watch(id)
    const take = async () => {
      // It lets what the app is still writing land first.
      const request = { title: "Your edits before the agent's turn", kind: "auto", author: "You" } as const
      start.base = await versions.checkpoint(id, request).catch(failed("[versions] before a turn"))
      start.texts = await snapshot(dir).catch(failed("[agent] before a turn"))
      if (!start.base || !start.texts) {
        store.emit(
          chat,
          notice("The project could not be kept as it was before this turn, so the turn can't be undone."),
        )
      }
      if (start.base) await store.saveQuietly(chat, { unfinished: { projectId: id, asked, base: start.base } })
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

  /** Notes what turns had changed that the last run's end cut short. */
  async recover(): Promise<void> {
    const { store, projects } = this.place
    await store.ready
    for (const chat of store.all()) {
      const { unfinished } = chat.meta
      if (!unfinished || chat.turn) continue
      void store.saveQuietly(chat, { unfinished: undefined })
      const project = projects.records.find(({ id }) => id === unfinished.projectId)
      if (!project) continue
      await sweepLeftovers(project.dir)
      await this.#recover(chat, unfinished).catch(failed(`[agent] changes of chat ${chat.meta.id}`))
    }
  }

  /** Nobody has a snapshot any more, but versions hold the same texts. */
  async #recover(chat: Chat, { projectId, asked, base }: NonNullable<ChatMeta["unfinished"]>): Promise<void> {
    const { store, projects, versions } = this.place
    const { items } = await store.transcript(chat)
    // The app got as far as that before it ended.
    if (items.some((item) => item.kind === "changes" && item.base === base)) return
    const version = await versions.checkpoint(projectId, this.#versionOf(chat, asked))
    const [before, after] = await Promise.all([base, version].map((id) => versions.textsOf(projectId, id)))
    // The log of edits began with this run.
    const edited = projects.userEditedSince(projectId, 0)
    await this.#note(chat, { projectId, base, version, before: textsOnly(before!), after: textsOnly(after!), edited })
  }

  async #record(chat: Chat, start: TurnStart): Promise<FileVersions[]> {
    const { store, projects, versions } = this.place
    const { projectId, asked, editSeq } = start
    await start.ready
    const project = projects.records.find(({ id }) => id === projectId)
    const { base, texts: before } = start
    if (!before || !project || !store.holds(chat)) return []
    // Ids that the build puts into the source are no work of the agent: the version waits for them.
    const version = await versions
      .checkpoint(projectId, this.#versionOf(chat, asked))
      .catch(failed("[versions] after a turn"))
    const after = await snapshot(project.dir, before)
    const edited = projects.userEditedSince(projectId, editSeq)
    return this.#note(chat, { projectId, base, version, before, after, edited })
  }

  #versionOf({ meta }: Chat, title: string): SaveRequest {
    return { title, kind: "agent", author: harnessLabel(meta.harness), chat: meta.id, settled: true }
  }

  async #note(chat: Chat, turn: TurnChanges): Promise<FileVersions[]> {
    const { store } = this.place
    const { projectId, base, version, before, after, edited } = turn
    const changed = compare(before, after)
    const isMixed = ({ path }: FileVersions) => edited === null || edited.has(path)
    const own = changed.filter((file) => !isMixed(file))
    const mixed = changed.filter(isMixed).map(({ path }) => path)
    if (own.length === 0 || !store.holds(chat)) return []

    const id = newItemId("c")
    const stored: StoredChanges = { projectId, files: own }
    await writeFileAtomic(this.#file(chat.meta.id, id), JSON.stringify(stored))
    const item: ChangesItem = {
      ...{ id, kind: "changes", projectId, files: summarize(own) },
      ...((before.partial || after.partial) && { partial: true }),
      ...(mixed.length > 0 && { mixed }),
      ...(base && { base }),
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
    const settings = await readOwn(projects.get(projectId).dir, "package.json")
    await projects.rewrite(
      projectId,
      rewrites.map((rewrite) => besideLasting(rewrite, settings)),
    )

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
    const title = `${isRedo ? "Redid" : "Undid"} the agent's changes to ${counted(files.length, "file")}`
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
    const text = await readFile(this.#file(chat, item), "utf8").catch(ifMissing(""))
    if (text) return JSON.parse(text)
    throw new Failure("not-found", "This turn's files were not kept, so it can't be undone from the chat.")
  }

  #file(chat: string, item: string): string {
    if (!ID.test(item)) throw notChanges()
    return join(this.place.store.files.folder(chat), "changes", `${item}.json`)
  }
}

function textsOnly(texts: ReadonlyMap<string, string>): Snapshot {
  const files = new Map(Array.from(texts, ([path, text]) => [path, { text, stamp: "" }]))
  return { files, skipped: new Set(), partial: mayBeCutShort(texts) }
}

/** What can't be had is logged and done without. */
function failed(what: string): (error: Error) => undefined {
  return ({ message }) => void log("warn", `${what}: ${message}`, "agent")
}
