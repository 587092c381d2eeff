import type { ChatMeta, PublicChat } from "../../shared/chat/chat"
import { type ChatEvent, notice } from "../../shared/chat/event"
import { isPersisted } from "../../shared/chat/fold"
import type { ChatRequest, HarnessId, Item, ReviewItem, UserItem } from "../../shared/chat/transcript"
import { FolderGate } from "../harness/folder-rule/gate"
import { harnessLabel } from "../harness/harnesses"
import { QuestionBox } from "../harness/question-box"
import { log } from "../log/log"
import type { OutsideWriter } from "../projects/source/user-edits"
import type { Attachments } from "./attachments"
import { ChatFiles, unknownChat } from "./chat-files"
import { readTranscript, type StoredTranscript } from "./read-transcript"
import type { Turn } from "./turn"

/** Before all that a log of edits can tell. */
const UNKNOWN_SEQ = -1

/** A chat as this run of the app knows it. */
export interface Chat {
  readonly meta: ChatMeta
  /** How many events it has told of in this run. */
  seq: number
  turn?: Turn
  /** A review holds the chat as a turn does. */
  pass?: ReviewPass
  /** What the agent may reach on disk; it keeps what the person allows until the app ends. */
  readonly gate: FolderGate
  /** What it asks the person. */
  readonly box: QuestionBox
}

export interface ReviewPass {
  item: ReviewItem
  readonly abort: AbortController
  /** Settles when it is over, and never fails. */
  done: Promise<void>
}

export interface OpenedChat {
  chat: PublicChat
  items: Item[]
  pending: ChatRequest | null
  /** Later events have a higher number. */
  seq: number
}

interface StorePlace {
  dir: string
  attachments: Attachments
  tell(chat: string, event: ChatEvent, seq: number): void
}

/** All chats: their records, what their files hold, and the one way by which something comes into a transcript. */
export class ChatStore {
  /** Settles when what the last run left is in order. Until then no chat is known. */
  readonly ready: Promise<void>
  readonly files: ChatFiles
  readonly #place: StorePlace
  readonly #chats = new Map<string, Chat>()

  constructor(place: StorePlace) {
    this.#place = place
    this.files = new ChatFiles(place.dir)
    this.ready = this.#recover().catch((error) => log("error", `[agent] recover: ${error.stack}`, "agent"))
  }

  all(): Chat[] {
    return [...this.#chats.values()]
  }

  find(id: string): Chat | undefined {
    return this.#chats.get(id)
  }

  get(id: string): Chat {
    const chat = this.#chats.get(id)
    if (!chat) throw unknownChat(id)
    return chat
  }

  /** Whether the chat was not deleted meanwhile: nothing of a deleted one is written or told. */
  holds(chat: Chat): boolean {
    return this.#chats.get(chat.meta.id) === chat
  }

  /** Whether an agent's turn runs on a project, in another chat than this one. */
  isBusy(project: string, except?: string): boolean {
    return this.all().some((chat) => chat.meta.id !== except && isAtWorkOn(project, chat))
  }

  /** The agents whose turns run on a project, and who are taken to write it meanwhile. */
  writers(project: string): OutsideWriter[] {
    const chats = this.all().filter((chat) => isAtWorkOn(project, chat))
    return chats.map(({ meta }) => ({ key: meta.id, agent: harnessLabel(meta.harness) }))
  }

  /** Newest first. */
  list(): PublicChat[] {
    return this.all()
      .map(publicChat)
      .sort((a, b) => b.updatedAt - a.updatedAt)
  }

  async open(id: string): Promise<OpenedChat> {
    await this.ready
    const chat = this.get(id)
    // What was told until then is in the file by then, and what comes later has a higher number.
    const { seq, text } = await this.files.inTurn(id, async () => {
      const { seq } = chat
      return { seq, text: await this.files.readEvents(id) }
    })
    const live = chat.pass?.item
    const items = readTranscript(text).items.map((item) => (live && item.id === live.id ? live : item))
    return { chat: publicChat(chat), items, pending: chat.turn?.pending ?? null, seq }
  }

  async transcript({ meta }: Chat): Promise<StoredTranscript> {
    return readTranscript(await this.files.inTurn(meta.id, () => this.files.readEvents(meta.id)))
  }

  async add(meta: ChatMeta): Promise<Chat> {
    const chat = this.#known(meta)
    await this.files.create(meta.id)
    this.#chats.set(meta.id, chat)
    await this.files.saveMeta(meta)
    return chat
  }

  save(chat: Chat, patch: Partial<ChatMeta>): void {
    void this.saveQuietly(chat, patch)
    this.announce(chat)
  }

  /** For what windows don't show. Settles once it is on disk. */
  async saveQuietly(chat: Chat, patch: Partial<ChatMeta>): Promise<void> {
    if (!this.holds(chat)) return
    Object.assign(chat.meta, patch)
    await this.files.saveMeta({ ...chat.meta })
  }

  /** Tells the windows how the chat stands. */
  announce(chat: Chat): void {
    if (this.holds(chat)) this.#place.tell(chat.meta.id, { type: "chat.updated", chat: publicChat(chat) }, chat.seq)
  }

  /** Numbers an event, keeps what is final, and tells every window. */
  emit(chat: Chat, given: ChatEvent): void {
    if (!this.holds(chat)) return
    const { meta, turn } = chat
    const event = withSource(this.#place.attachments.withoutBigPictures(given), meta.harness)
    if (turn) {
      turn.hear(event)
      const status = turn.pending ? "waiting" : "running"
      if (event.type.startsWith("request.") && status !== meta.status) this.save(chat, { status })
    }
    const isUnfinished = "item" in event && event.item.kind === "tool" && event.item.status === "running"
    if (isPersisted(event) && !isUnfinished) void this.files.append(meta.id, event)
    chat.seq++
    this.#place.tell(meta.id, event, chat.seq)
    for (const item of turn?.takeHeld() ?? []) this.emit(chat, { type: "item.completed", item })
  }

  /** Adds what the app itself has to show. It never comes between a tool call and its result. */
  addItem(chat: Chat, item: Item): void {
    if (!chat.turn?.hold(item)) this.emit(chat, { type: "item.completed", item })
  }

  /** From here on the chat is unknown, whoever is still at work for it. */
  forget({ meta }: Chat): void {
    this.#chats.delete(meta.id)
  }

  #known(meta: ChatMeta): Chat {
    const chat: Chat = {
      ...{ meta, seq: 0, gate: new FolderGate() },
      box: new QuestionBox((event) => this.emit(chat, event)),
    }
    return chat
  }

  async #recover(): Promise<void> {
    const ids = await this.files.ids()
    await Promise.all(
      ids.map(async (id) => {
        const meta = await this.#recovered(id)
          .then((meta) => this.#withoutUnsent(meta))
          .catch((error) => this.files.noteUnread(id, error))
        if (meta) this.#chats.set(id, this.#known(meta))
      }),
    )
  }

  /** The app ended before an agent could take these. */
  async #withoutUnsent({ unsent, ...meta }: ChatMeta): Promise<ChatMeta> {
    if (!unsent) return meta
    await this.files.append(meta.id, ...givenBack(unsent))
    await this.files.saveMeta(meta)
    return meta
  }

  /** A record says "idle" once the last turn's end is on disk, so only the others need their events read. */
  async #recovered(id: string): Promise<ChatMeta> {
    const stored = await this.files.readMeta(id)
    // The logs of edits begin anew with each run: an agent that goes on has to read the files again.
    const editSeq = Object.fromEntries(Object.keys(stored.editSeq ?? {}).map((project) => [project, UNKNOWN_SEQ]))
    const meta: ChatMeta = { ...stored, editSeq, turnEndSeq: {} }
    const wasIdle = meta.status === undefined || meta.status === "idle"
    if (wasIdle && meta.version) return meta
    const { items, lastTurn } = readTranscript(await this.files.readEvents(id))
    if (!wasIdle) Object.assign(meta, { status: "idle", lastTurnStatus: "interrupted" })
    if (lastTurn && !lastTurn.status) {
      const error = "Pelmor closed during this turn"
      const end = { turnId: lastTurn.id, status: "interrupted", error, at: Date.now() } as const
      await this.files.append(id, notice(`${error}; it was stopped.`), { type: "turn.completed", ...end })
      meta.lastTurnStatus = "interrupted"
      log("info", `[agent] recovered chat ${id} (turn left running)`, "agent")
    }
    if (!meta.version) meta.turns ??= items.filter(({ kind }) => kind === "user").length
    meta.version = 2
    await this.files.saveMeta(meta)
    return meta
  }
}

/** Messages that no agent got, as the transcript shows them. */
export function givenBack(unsent: readonly UserItem[]): ChatEvent[] {
  const which =
    unsent.length > 1 ? "these messages. Edit them and send them again." : "this message. Edit it and send it again."
  return [...unsent.map((item) => ({ type: "item.completed" as const, item })), notice(`The agent didn't get ${which}`)]
}

/** An error keeps the name of its agent, as the chat may go on with another. */
function withSource(event: ChatEvent, harness: HarnessId): ChatEvent {
  if (event.type !== "item.completed" || event.item.kind !== "notice" || event.item.level !== "error") return event
  return { ...event, item: { ...event.item, harness } }
}

const isAtWorkOn = (project: string, { meta, turn }: Chat) =>
  turn !== undefined && [turn.start?.projectId, meta.projectId].includes(project)

/** The record as windows see it. */
export function publicChat({ meta, turn, pass }: Chat): PublicChat {
  return {
    ...meta,
    running: Boolean(turn || pass),
    reviewing: Boolean(pass),
    pending: turn?.pending ?? null,
  }
}
