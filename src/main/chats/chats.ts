/*
 * Builds the services behind agent chats, wires them to each other, and offers the calls that the
 * rest of the app makes on a chat by its id. The store holds the chats, and the other services
 * work on the same chat objects, whose `turn` and `pass` tell what is under way. Messages go
 * through `turns`, which uses sessions, briefing and checkpoints; when a turn ends, its changes
 * may go on to a review, and a memory review is armed. Events come out through this emitter.
 * Deleting and quitting undo all this in a fixed order: stop the work first, then deal with the
 * files.
 */
import { randomUUID } from "node:crypto"
import { EventEmitter } from "node:events"
import { join } from "node:path"
import {
  type ChatMeta,
  type ChatPatch,
  NEW_CHAT,
  type NewChat,
  type PublicChat,
  titleFor,
} from "../../shared/chat/chat"
import type { ChatEvent } from "../../shared/chat/event"
import type { HarnessInfo } from "../../shared/chat/harness-info"
import type { Item } from "../../shared/chat/transcript"
import { Failure } from "../../shared/failure"
import { within } from "../../shared/within"
import type { Holder } from "../calls/held-files"
import type { SessionKeys } from "../endpoint/session-keys"
import type { ExportHost } from "../export/export-scene"
import { ifUnreadable } from "../files/if-missing"
import { FolderGate, type OutsideReach, type Reach } from "../harness/folder-rule/gate"
import { askOutside, isAllowed, outsideRefusal } from "../harness/folder-rule/outside-card"
import { isWithin } from "../harness/folder-rule/paths"
import { harnessLabel, harnessOf } from "../harness/harnesses"
import { HarnessRegistry } from "../harness/registry"
import type { LinkedMedia } from "../library/links/linked-media"
import { log } from "../log/log"
import type { Projects } from "../projects/projects"
import type { WorkspaceRecord } from "../registry/registry"
import type { Transcriber } from "../speech/transcriber"
import type { Versions } from "../versions/versions"
import { Attachments } from "./attachments"
import { ChatStore, publicChat } from "./chat-store"
import { Checkpoints } from "./checkpoints/checkpoints"
import { Briefing, type BriefingPlace } from "./context/briefing"
import { workspaceOfChat } from "./context/chat-workspace"
import { PluginFolders } from "./context/plugin-folder"
import { EditReviews } from "./reviews/edit-reviews"
import { isEdit } from "./reviews/edited"
import { ReviewLooks } from "./reviews/looks"
import { MemoryReviews } from "./reviews/memory-reviews"
import { ProjectReviews } from "./reviews/project-reviews"
import { type ChatSearch, searchChats } from "./search"
import { Sessions } from "./sessions"
import { Turns } from "./turns"

/**
 * How long quitting waits for sessions to close by themselves before they are killed.
 */
const STOP_MS = 3000
/** How long deleting a chat waits for its turn to wind down. */
const REMOVE_WAIT_MS = 10_000

/**
 * The harnesses are left out because `Chats` makes that registry itself and adds it when it builds
 * the briefing.
 */
interface ChatsPlace extends Omit<BriefingPlace, "harnesses">, ExportHost {
  projects: Projects
  transcriber: Transcriber
  /** The profile folder. */
  userData: string
  versions: Versions
  /** The app's own version. */
  version: string
  sessionKeys: SessionKeys
  linkedMedia: Pick<LinkedMedia, "of">
}

interface ChatEvents {
  event: [chat: string, event: ChatEvent, seq: number]
  harnesses: [list: HarnessInfo[]]
}

/** The chats in which agents edit projects. */
export class Chats extends EventEmitter<ChatEvents> {
  readonly harnesses: HarnessRegistry
  readonly attachments: Attachments
  readonly store: ChatStore
  readonly turns: Turns
  readonly checkpoints: Checkpoints
  readonly reviews: EditReviews
  readonly projectReviews: ProjectReviews
  /** What reviewers are looking at. */
  readonly looks = new ReviewLooks()
  readonly #memoryReviews: MemoryReviews
  readonly sessions: Sessions
  readonly #place: ChatsPlace

  constructor(place: ChatsPlace) {
    super()
    this.#place = place
    const dir = join(place.userData, "agent-chat")
    this.harnesses = new HarnessRegistry((list) => this.emit("harnesses", list), join(dir, "cage"))
    this.attachments = new Attachments(join(dir, "attachments"))
    this.store = new ChatStore({
      dir: join(dir, "chats"),
      attachments: this.attachments,
      tell: (chat, event, seq) => void this.emit("event", chat, event, seq),
    })
    const { attachments, store, harnesses } = this
    const { projects, userData } = place
    const briefing = new Briefing({ ...place, harnesses })
    // The services need each other in a circle, so the order here matters. What is passed as a
    // value, such as `sessions` to `turns`, must be built already. What comes later, such as
    // `this.turns` in `ownTurn` or `this.reviews` in `ended`, is reached through a function that
    // looks it up when called, and so must not be called before the constructor is through.
    this.sessions = new Sessions({
      ...place,
      ...{ store, harnesses, briefing, userData },
      plugins: new PluginFolders(join(dir, "plugin"), place.version),
      ownTurn: (chat, outcome) => this.turns.follow(chat, outcome),
    })
    this.checkpoints = new Checkpoints({ ...place, store })
    this.projectReviews = new ProjectReviews({ ...place, harnesses })
    this.#memoryReviews = new MemoryReviews({ ...place, store, sessions: this.sessions, harnesses })
    this.turns = new Turns({
      ...{ store, briefing, attachments, projects },
      sessions: this.sessions,
      checkpoints: this.checkpoints,
      // A memory review belongs to the quiet time between turns: a new turn cancels it, and the
      // end of a turn arms it again, whatever the outcome.
      began: (chat) => this.#memoryReviews.cancel(chat),
      ended: (chat, turn, outcome, changed) => {
        // A turn is reviewed only if it completed, has no `origin`, wasn't marked by
        // `markReviewed`, and its changes count as an edit. A stopped or failed turn thus starts
        // no review.
        const isReviewable = outcome.status === "completed" && !turn.origin && !turn.isReviewed && isEdit(changed)
        if (isReviewable && turn.start) this.reviews.reviewEdit(chat, turn.start.projectId, changed)
        this.#memoryReviews.arm(chat)
      },
      invalidate: (harness) => harnesses.invalidate(harness),
    })
    this.reviews = new EditReviews({
      ...{ dir, store, projects, attachments, harnesses },
      turns: this.turns,
      reviewer: this.projectReviews,
      looks: this.looks,
      began: (chat) => {
        this.sessions.keepAwake(chat)
        this.#memoryReviews.cancel(chat)
      },
      ended: (chat) => {
        // The chat may have been deleted while the pass ran, as `remove` forgets it before it
        // aborts the pass. Arming it then would start work for a chat that is gone. With a turn
        // running, that turn's own end does the arming.
        if (!chat.turn && store.holds(chat)) this.#memoryReviews.arm(chat)
        this.turns.resume(chat)
      },
    })
  }

  async create({ harness, model, autoApprove, ...options }: NewChat): Promise<ChatMeta> {
    await this.store.ready
    const { projects, workspaces } = this.#place
    harnessOf(harness)
    const project = options.projectId ? projects.get(options.projectId) : undefined
    const workspace = options.workspace ? workspaces.get(options.workspace) : undefined
    const now = Date.now()
    // The folder is the project's if there is one, else the named workspace's, else that of the
    // workspace open now, else the projects' root. `editSeq` starts at the project's present
    // count, so edits made before the chat aren't reported to its agent as new. An empty model is
    // stored as none.
    const { meta } = await this.store.add({
      version: 2,
      id: randomUUID(),
      title: NEW_CHAT,
      harness,
      projectId: project?.id,
      model: model || undefined,
      cwd: (project ?? workspace ?? workspaces.current())?.dir ?? projects.rootDir,
      createdAt: now,
      updatedAt: now,
      autoApprove,
      status: "idle",
      turns: 0,
      editSeq: project ? { [project.id]: projects.userEditSeq(project.id) } : {},
      purpose: options.purpose === "research" ? "research" : undefined,
      workspace: workspace?.id,
    })
    return meta
  }

  async list(): Promise<PublicChat[]> {
    await this.store.ready
    return this.store.list()
  }

  async update(id: string, { harness, model, autoApprove, title }: ChatPatch): Promise<PublicChat> {
    await this.store.ready
    const chat = this.store.get(id)
    const { meta } = chat
    const patch: Partial<ChatMeta> = {}
    // Naming the harness that the chat has already is no switch, so it passes even during a turn.
    if (harness !== undefined && harness !== meta.harness) {
      harnessOf(harness)
      // Thrown before anything is saved, so a refused switch leaves title and model as they were
      // too.
      if (chat.turn) throw new Failure("busy", "Stop the running turn before switching agents.")
      // The model goes with the harness: if none is named, the old one is dropped, since it
      // belonged to the other agent.
      Object.assign(patch, { harness, model: model || undefined })
    } else if (model !== undefined) patch.model = model || undefined
    if (autoApprove !== undefined) patch.autoApprove = autoApprove
    // A blank title is ignored rather than saved. `titleByUser` records that the person chose this
    // one.
    if (title?.trim()) Object.assign(patch, { title: titleFor(title), titleByUser: true })
    // The agent program has both from its start. During a turn, the next one finds that they no longer fit.
    const mustRestart = patch.harness !== undefined || Boolean(autoApprove) !== Boolean(meta.autoApprove)
    this.store.save(chat, patch)
    if (mustRestart && !chat.turn) await this.sessions.close(chat)
    return publicChat(chat)
  }

  /** Deletes a chat, also one at work. */
  async remove(id: string): Promise<void> {
    await this.store.ready
    const chat = this.store.get(id)
    // Forgotten first, so that calls made during the waits below no longer find the chat, and a
    // pass that ends meanwhile doesn't arm a memory review for it.
    this.store.forget(chat)
    chat.pass?.abort.abort()
    this.#memoryReviews.cancel(chat)
    await this.sessions.close(chat)
    // The session is closed by now, which should end the turn. The limit keeps a turn that hangs
    // from blocking the deletion for good.
    if (chat.turn) await within(REMOVE_WAIT_MS, chat.turn.done)
    const { files } = this.store
    // Read before the folder goes, because these events tell which pictures the chat showed. A log
    // that can't be read counts as empty.
    const events = await files.readEvents(id).catch(ifUnreadable(""))
    await files.remove(id)
    // It reads all other chats, and nobody waits for that.
    void this.attachments.removeShown(events, files).catch((error) => {
      log("warn", `[agent] pictures of a deleted chat stay: ${error.message}`, "agent")
    })
  }

  search(search: ChatSearch) {
    return searchChats(this.store, search)
  }

  /** What other services go by; null for no such chat. */
  purposeOf(id: string) {
    // `find` gives nothing for an unknown id, where the `get` used by other methods here refuses
    // it with an error.
    const chat = this.store.find(id)
    if (!chat) return null
    const { purpose, workspace, harness } = chat.meta
    return { purpose, workspace, harness, label: harnessLabel(harness), turnStartedAt: chat.turn?.startedAt }
  }

  /** Where a chat belongs, whichever workspace is open now. */
  workspaceOf(id: string): WorkspaceRecord | undefined {
    const chat = this.store.find(id)
    return chat && workspaceOfChat(chat.meta, this.#place.workspaces)
  }

  /** What the app's own tools may not reach for a chat's agent, as its commands may not. */
  async outsideOf(id: string, reaches: readonly Reach[]): Promise<OutsideReach[]> {
    const { gate, meta } = this.store.get(id)
    // What the person brings into the film while the agent works is open to it at once.
    const linked = meta.projectId ? await this.#place.linkedMedia.of(meta.projectId) : []
    // Two gates in a row: the chat's own gate names what lies outside, and this one, which knows
    // only the linked media, takes from that what may be read after all. What is returned was
    // refused by both. A clip linked from another folder, for example, is named by the first and
    // dropped by the second when it is to be read.
    const media = new FolderGate({ workspace: [], readable: [...linked] })
    return media.outside(await gate.outside(reaches, "/"), "/")
  }

  /** The same for files that are open already, while the app's own tools read them. */
  async holderOf(id: string): Promise<Holder> {
    // The linked media are looked up once, so the holder goes by the list as it was at this call.
    // They open files for reading only; writing is left to the chat's gate.
    const { gate, meta } = this.store.get(id)
    const linked = meta.projectId ? await this.#place.linkedMedia.of(meta.projectId) : []
    return {
      isItsOwn: (path) => gate.allows(path, "write", false),
      may: (access, real) =>
        gate.allows(real, access) || (access === "read" && linked.some((path) => isWithin(path, real))),
    }
  }

  /** Asks the person for it, as for a command. */
  async askFor(id: string, outside: OutsideReach[], signal: AbortSignal): Promise<void> {
    // Returns quietly if the person allows it and throws otherwise, so a caller may simply go on
    // after the await. Without a turn it counts as denied and no card is shown.
    const { gate, box, turn } = this.store.get(id)
    // Nobody looks at a chat that is over.
    const choice = turn ? await askOutside({ box, gate, reaches: outside, signal }) : "deny"
    if (!isAllowed(choice)) throw new Failure("blocked", outsideRefusal(choice))
  }

  /** The chat's agent had its work reviewed by itself. */
  markReviewed = (id: string): void => {
    const turn = this.store.find(id)?.turn
    // Kept on the turn itself, where the `ended` callback reads it to skip the app's review. It
    // therefore has to be set before the turn ends, and the next turn starts without it.
    if (turn) turn.isReviewed = true
  }

  /** Shows something of the app's own in a chat, such as a research run. */
  addItem(id: string, item: Item): void {
    const chat = this.store.find(id)
    // A chat deleted in the meantime is no error here: what was to be shown is dropped.
    if (chat) this.store.addItem(chat, item)
  }

  /** Stops what holds a chat; false when nothing does. */
  async interrupt(id: string): Promise<boolean> {
    const chat = this.store.get(id)
    // Only a pass without a turn is cancelled as a review. If the chat has both, the turn is what
    // gets stopped.
    return chat.pass && !chat.turn ? this.reviews.cancel(id) : this.turns.interrupt(chat)
  }

  /** No agent outlives the app, which would let it go on with nobody watching. Ends within the time, or soon after. */
  async stopAll(ms = STOP_MS): Promise<void> {
    this.turns.end()
    const chats = this.store.all()
    // Taken before anything is stopped, since afterwards nothing would be at work and the closing
    // log line would be lost.
    const isAtWork = this.sessions.isAnyHeld || chats.some(({ turn, pass }) => turn || pass)
    const startedMs = performance.now()
    if (isAtWork) log("info", "[agent] quitting: stopping agent sessions", "agent")
    for (const chat of chats) {
      chat.pass?.abort.abort()
      this.#memoryReviews.cancel(chat)
    }
    const stopped = chats.map(async (chat) => {
      // A failed interrupt is swallowed so that this chat's session is still closed and the other
      // chats aren't cut off from their wait.
      await this.turns.interrupt(chat).catch(() => {})
      await this.sessions.close(chat)
    })
    await within(ms, Promise.all(stopped))
    // Runs whether or not the sessions closed in time, so one that ignored the request ends here.
    this.killAllNow()
    // Outside the time limit on purpose of order: the events written while stopping must reach the
    // disk, and only after the kill can no agent add more.
    await Promise.all(chats.map(({ meta }) => this.store.files.landed(meta.id)))
    if (isAtWork)
      log("info", `[agent] agent sessions stopped (${Math.round(performance.now() - startedMs)} ms)`, "agent")
  }

  /**
   * Doesn't wait for anything, so it can also be called where there is no time for `stopAll`.
   */
  killAllNow(): void {
    this.sessions.killAllNow()
  }
}
