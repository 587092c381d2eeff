import { basename } from "node:path"
import { type ChatMeta, NEW_CHAT, type SendMessage, type Sent, titleFor } from "../../shared/chat/chat"
import { notice } from "../../shared/chat/event"
import { newItemId, type RequestResponse, type UserItem } from "../../shared/chat/transcript"
import { Failure } from "../../shared/failure"
import { within } from "../../shared/within"
import { isAuthFailure, isContextOverflow } from "../harness/agent-failures"
import { ResumeError, type TurnInput, type TurnOutcome } from "../harness/session"
import { log } from "../log/log"
import type { Projects } from "../projects/projects"
import type { Attachments } from "./attachments"
import { type Chat, type ChatStore, givenBack } from "./chat-store"
import type { Checkpoints } from "./checkpoints/checkpoints"
import type { FileVersions } from "./checkpoints/snapshot"
import type { Briefing, Composed } from "./context/briefing"
import { paragraphs, withPreamble } from "./context/message"
import { type OpenSession, type Sessions, STARTED_FRESH } from "./sessions"
import { Turn } from "./turn"

/** How long an agent has to end its turn after Stop, and how long the turn may then take to wind down. */
const INTERRUPT_GRACE_MS = 6000
const WIND_DOWN_MS = 3000

/** A message, and how the transcript shows it. */
interface Asked {
  message: SendMessage
  user: UserItem
}

interface TurnsPlace {
  store: ChatStore
  sessions: Sessions
  briefing: Briefing
  checkpoints: Checkpoints
  attachments: Attachments
  projects: Projects
  /** Hears of each turn that begins. */
  began(chat: Chat): void
  /** Hears of each turn that has ended, with the files that it changed. */
  ended(chat: Chat, turn: Turn, outcome: TurnOutcome, changed: readonly FileVersions[]): void
  /** Marks an agent program to be looked at anew. */
  invalidate(harness: ChatMeta["harness"]): void
}

const busy = (sentence: string) => new Failure("busy", sentence)

/** Takes messages and runs turns: at most one in each chat. */
export class Turns {
  readonly #place: TurnsPlace
  /** Messages for running turns that could take none, by chat: each becomes a turn of its own. */
  readonly #waiting = new WeakMap<Chat, Asked[]>()
  #isEnding = false

  constructor(place: TurnsPlace) {
    this.#place = place
  }

  /** Decides at once, so that of two quick messages only one begins a turn; the turn then runs by itself. */
  async send(id: string, message: SendMessage): Promise<Sent> {
    await this.#place.store.ready
    const chat = this.#place.store.get(id)
    const { turn } = chat
    if (chat.pass) {
      const why = "the review is still looking at the edit, so your message goes out after it."
      throw busy(`A turn is already running: ${why}`)
    }
    if (!turn) return { turnId: this.#begin(chat, message).id }
    if (!message.steer) throw busy("A turn is already running")
    if (turn.pending) throw busy("Answer the agent's question first")
    const asked: Asked = { message, user: userItem(message, []) }
    this.#setUnsent(chat, [...(chat.meta.unsent ?? []), asked.user])
    this.#steer(chat, asked).catch((error) => {
      // Who stopped the turn gets the message back.
      if (turn.isInterrupted) return
      // No error: nothing is lost, and the chat has nothing to try again.
      this.#place.store.emit(chat, notice(`Couldn't add that to the running turn: ${error.message}`))
      this.#sendNext(chat, asked)
    })
    return { turnId: turn.id, steered: true }
  }

  respond(id: string, request: string, response: RequestResponse): boolean {
    return this.#place.store.get(id).box.settle(request, response)
  }

  /** Stops the running turn; false when there is none. */
  async interrupt(chat: Chat): Promise<boolean> {
    const { sessions } = this.#place
    const { turn } = chat
    if (!turn) return false
    turn.isInterrupted = true
    const session = await sessions.coming(chat)
    const stopped = session?.interrupt().then(
      () => true,
      () => true,
    )
    const isStopped = !stopped || (await within(INTERRUPT_GRACE_MS, stopped, () => false))
    if (!isStopped && chat.turn === turn) {
      session?.killNow()
      await sessions.close(chat)
    }
    await within(WIND_DOWN_MS, turn.done)
    return true
  }

  /** An agent began to work without a message, as when a command in the background has ended. */
  follow(chat: Chat, outcome: Promise<TurnOutcome>): void {
    if (!chat.turn) this.#start(chat, new Turn(), undefined, () => outcome)
  }

  /** Goes on with a chat that nothing holds any more. */
  resume(chat: Chat): void {
    const { store, sessions } = this.#place
    if (chat.turn || chat.pass || !store.holds(chat)) return
    const next = this.#isEnding ? undefined : this.#waiting.get(chat)?.shift()
    if (next) this.#begin(chat, next.message, next.user.id)
    else sessions.closeWhenIdle(chat)
  }

  /** No turn begins any more. */
  end(): void {
    this.#isEnding = true
  }

  #begin(chat: Chat, message: SendMessage, id?: string): Turn {
    const { text, labels, told } = this.#compose(chat, message)
    const user = userItem(message, labels, id)
    const turn = new Turn(message.origin)
    this.#start(chat, turn, { message, user }, () => this.#drive(chat, turn, { message, user, text, told }))
    this.#setSent(chat, user)
    return turn
  }

  #start(chat: Chat, turn: Turn, asked: Asked | undefined, work: () => Promise<TurnOutcome>): void {
    chat.turn = turn
    this.#place.sessions.keepAwake(chat)
    this.#place.began(chat)
    turn.done = this.#run(chat, turn, asked, work)
      .catch((error) => log("error", `[agent] turn ${chat.meta.id}: ${error.stack ?? error}`, "agent"))
      .then(() => {
        if (chat.turn === turn) chat.turn = undefined
        // Whoever stops an agent doesn't want it to begin with something else.
        if (turn.isInterrupted || this.#isEnding) this.#giveBack(chat)
        this.resume(chat)
      })
  }

  async #run(chat: Chat, turn: Turn, asked: Asked | undefined, work: () => Promise<TurnOutcome>): Promise<void> {
    const { store, checkpoints } = this.#place
    const { meta } = chat
    const { message, user } = asked ?? {}
    const title = message ? titleOf(message) : meta.title
    turn.start = checkpoints.begin(chat, meta.projectId ?? message?.projectId ?? message?.viewer?.projectId, title)
    // The record says "running" before the file has a turn without an end: the next start looks into no others.
    void store.saveQuietly(chat, {
      ...(message && namesOf(meta, message, title)),
      status: "running",
      lastTurnId: turn.id,
      updatedAt: Date.now(),
    })
    store.emit(chat, { type: "turn.started", turnId: turn.id, ...(user && { user }), at: Date.now() })
    store.announce(chat)
    let outcome = await work().catch((error): TurnOutcome => ({ status: "failed", error: error.message }))
    if (turn.isInterrupted && outcome.status === "failed") outcome = { status: "interrupted" }
    await this.#finish(chat, turn, outcome)
  }

  /** The agent gets the message, and with a session's first one what it needs to know besides. */
  async #drive(
    chat: Chat,
    turn: Turn,
    { message, user, text, told }: Asked & Omit<Composed, "labels">,
  ): Promise<TurnOutcome> {
    const { store, sessions } = this.#place
    const input = await this.#input(chat, message, text)
    let isLater = (chat.meta.turns ?? 0) > 0
    for (let attempt = 1; ; attempt++) {
      // The project is kept as it is before the agent hears of anything.
      const [open] = await Promise.all([sessions.get(chat), turn.start?.ready])
      const whole = await this.#withPreamble(chat, open, input, isLater ? user : undefined)
      if (turn.isInterrupted) return { status: "interrupted" }
      const sent = open.session.send(whole, chat.meta.model)
      open.hasSpoken = true
      void store.saveQuietly(chat, told)
      try {
        return await sent
      } catch (error) {
        if (!(error instanceof ResumeError) || attempt > 1) throw error
        store.emit(chat, notice(STARTED_FRESH))
        void store.saveQuietly(chat, { sessionId: undefined })
        await sessions.close(chat)
        isLater = true
      }
    }
  }

  async #withPreamble(chat: Chat, open: OpenSession, input: TurnInput, later?: UserItem): Promise<TurnInput> {
    const { store, briefing } = this.#place
    const { nativeInstructions, nativeSkills, resumed } = open.session
    if (open.hasSpoken || resumed) return input
    const known = nativeInstructions ? undefined : await briefing.session(chat.meta)
    const told = known && paragraphs([known.instructions, nativeSkills ? "" : known.catalog])
    const items = later && (await store.transcript(chat)).items.filter(({ id }) => id !== later.id)
    return { ...input, text: withPreamble(input.text, { briefing: told, items }) }
  }

  async #steer(chat: Chat, asked: Asked): Promise<void> {
    const { store, sessions } = this.#place
    const { message, user } = asked
    const { turn } = chat
    const session = await sessions.coming(chat)
    if (turn?.isInterrupted) return
    if (!chat.turn) return this.#sendNext(chat, asked)
    if (!session) throw new Failure("conflict", "No turn is running")
    if (!session.canSteer) throw busy("This agent can't take messages mid-turn; it will be sent next.")
    const { text, labels, told } = this.#compose(chat, message, true)
    await session.steer(await this.#input(chat, message, text))
    const item: UserItem = { ...userItem(message, labels, user.id), steer: true }
    store.emit(chat, { type: "item.completed", item })
    this.#setSent(chat, user)
    void store.saveQuietly(chat, told)
  }

  #sendNext(chat: Chat, asked: Asked): void {
    // The person may have it back by now.
    if (!chat.meta.unsent?.includes(asked.user)) return
    this.#waiting.set(chat, [...(this.#waiting.get(chat) ?? []), asked])
    this.resume(chat)
  }

  #setUnsent(chat: Chat, unsent: UserItem[]): void {
    void this.#place.store.saveQuietly(chat, { unsent: unsent.length > 0 ? unsent : undefined })
  }

  #setSent(chat: Chat, { id }: UserItem): void {
    const { unsent } = chat.meta
    if (unsent)
      this.#setUnsent(
        chat,
        unsent.filter((item) => item.id !== id),
      )
  }

  /** Shows what never reached the agent, so that it can be sent again. */
  #giveBack(chat: Chat): void {
    const { unsent } = chat.meta
    if (!unsent) return
    this.#waiting.delete(chat)
    for (const event of givenBack(unsent)) this.#place.store.emit(chat, event)
    this.#setUnsent(chat, [])
  }

  /** The first message about a project reports nothing from before it. */
  #compose(chat: Chat, message: SendMessage, inTurn = false): Composed {
    const { projects, briefing, store } = this.#place
    const viewed = message.viewer?.projectId
    const isTracked = viewed === undefined || chat.meta.editSeq?.[viewed] !== undefined
    if (!isTracked && projects.ids().includes(viewed)) {
      void store.saveQuietly(chat, { editSeq: { ...chat.meta.editSeq, [viewed]: projects.userEditSeq(viewed) } })
    }
    return briefing.compose(chat.meta, message, inTurn)
  }

  async #input({ gate, meta }: Chat, message: SendMessage, composed: string): Promise<TurnInput> {
    const { attachments = [] } = message
    await gate.grant(attachments, "read")
    const { images, files } = await this.#place.attachments.forAgent(attachments)
    const text = paragraphs([composed, await this.#place.briefing.mentioned(meta, message.text)])
    return { text, ...(images.length > 0 && { images }), ...(files.length > 0 && { files }) }
  }

  async #finish(chat: Chat, turn: Turn, outcome: TurnOutcome): Promise<void> {
    const { store, sessions, checkpoints, projects, invalidate } = this.#place
    const { meta } = chat
    const { status, error } = outcome
    for (const item of turn.takeOpenTools()) {
      const output = item.output ?? (status === "interrupted" ? "interrupted" : undefined)
      const closed = { ...item, output, status: status === "completed" ? "done" : "failed" } as const
      store.emit(chat, { type: "item.completed", item: closed })
    }
    const changed = await checkpoints.record(chat, turn)
    const tracked = Object.keys(meta.editSeq ?? {}).filter((id) => projects.ids().includes(id))
    const turnEndSeq = {
      ...meta.turnEndSeq,
      ...Object.fromEntries(tracked.map((id) => [id, projects.userEditSeq(id)])),
    }

    if (status === "failed" && error) {
      if (!turn.hasShown(error)) store.emit(chat, notice(error, "error"))
      if (isAuthFailure(error)) invalidate(meta.harness)
      log("warn", `[agent] ${meta.harness}: ${error.split("\n")[0]}`, "agent")
    }
    const isOverflow = status === "failed" && isContextOverflow(error)
    if (isOverflow) {
      const next = "the next turn starts a fresh session"
      log("info", `[agent] chat ${meta.id} outgrew ${meta.harness}'s context: ${next}`, "agent")
    }
    if (status === "interrupted") store.emit(chat, notice("Stopped."))
    store.emit(chat, { type: "turn.completed", turnId: turn.id, status, ...(error && { error }), at: Date.now() })
    if (chat.turn === turn) chat.turn = undefined
    void store.saveQuietly(chat, {
      status: "idle",
      lastTurnStatus: status,
      isSignedOut: status === "failed" && isAuthFailure(error),
      turns: (meta.turns ?? 0) + 1,
      updatedAt: Date.now(),
      turnEndSeq,
      unfinished: undefined,
      ...(isOverflow && { sessionId: undefined }),
    })
    const isNextWaiting = Boolean(this.#waiting.get(chat)?.length)
    if (store.holds(chat) && !isNextWaiting) this.#place.ended(chat, turn, outcome, changed)
    store.announce(chat)
    if (isOverflow && !chat.turn) await sessions.close(chat)
    sessions.forgetDead(chat)
  }
}

function userItem(
  { text, attachments, origin }: SendMessage,
  labels: readonly string[],
  id = newItemId("u"),
): UserItem {
  return {
    id,
    kind: "user",
    text,
    ...(attachments?.length && { attachments }),
    ...(labels.length > 0 && { context: [...labels] }),
    at: Date.now(),
    ...(origin && { origin }),
  }
}

const titleOf = ({ text, attachments = [] }: SendMessage) =>
  titleFor(text.trim() ? text : attachments.map((path) => basename(path)).join(", "))

/** What a turn's message makes of the chat's name. */
function namesOf(meta: ChatMeta, { brief }: SendMessage, title: string): Partial<ChatMeta> {
  if (meta.purpose !== "research" || !brief?.task) return meta.title === NEW_CHAT ? { title } : {}
  const { tasks = [] } = meta
  const isNew = !tasks.includes(brief.task)
  const isRenamed = isNew && tasks.length > 0 && !meta.titleByUser && meta.title !== NEW_CHAT
  const named = meta.title === NEW_CHAT ? title : isRenamed ? titleFor(`${meta.title} + ${brief.task}`) : meta.title
  return { title: named, ...(isNew && { tasks: [...tasks, brief.task] }) }
}
