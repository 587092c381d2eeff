/*
 * Runs reviews of what a chat's agent has edited, at most one per chat at a time. An automatic or
 * asked-for review enters through the same start step, which puts a pass on the chat, emits a card
 * and lets the run go on in the background. The run gathers brief, changed scenes and reviewer
 * order, waits for the verdict and writes it to the card. Findings then go back to the agent as a
 * turn, after the chat has been let go. The chat's pass field is the lock: whoever sets it must do
 * so in the same synchronous step as the check that it is free.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { REVIEW_HARNESSES, type ReviewSettings } from "../../../shared/chat/chat"
import { newItemId, type ReviewItem, type ToolImage } from "../../../shared/chat/transcript"
import { appEnv } from "../../../shared/env"
import { Failure } from "../../../shared/failure"
import { ifUnreadable } from "../../files/if-missing"
import type { HarnessRegistry } from "../../harness/registry"
import { log } from "../../log/log"
import type { Projects } from "../../projects/projects"
import { readTracked } from "../../projects/source/tracked-files"
import type { Attachments } from "../attachments"
import type { Chat, ChatStore, ReviewPass } from "../chat-store"
import type { FileVersions } from "../checkpoints/snapshot"
import type { Turns } from "../turns"
import { editedScenes } from "./edited"
import type { ReviewLook, ReviewLooks } from "./looks"
import type { ProjectReviews } from "./project-reviews"
import { normalizeSettings, readReviewSettings, reviewOrder, writeReviewSettings } from "./settings"
import { chatBrief, followUp, reviewFailure } from "./wording"

/**
 * The most pictures that one review's card keeps; those that come later are left out.
 */
const LOOKED_MAX = 6
const NO_REVIEWER =
  "No reviewer is installed: reviews need Claude Code, OpenCode or Codex. Install one, or turn off Review After Edits in Settings to stop these checks."

interface EditReviewsPlace {
  /** Where the settings lie. */
  dir: string
  store: ChatStore
  turns: Pick<Turns, "send">
  projects: Projects
  attachments: Attachments
  harnesses: HarnessRegistry
  reviewer: Pick<ProjectReviews, "review">
  looks: ReviewLooks
  /** Hears that a review takes hold of a chat, and that nothing does any more. */
  began(chat: Chat): void
  ended(chat: Chat): void
}

/**
 * The second pair of eyes on what a chat's agent has edited. A review holds the chat as a turn does; what it finds goes
 * to the agent as one more turn, which is not reviewed by itself.
 */
export class EditReviews {
  readonly #place: EditReviewsPlace
  /**
   * Until the file has been read these are the defaults, and reviewEdit goes by them because it
   * cannot wait.
   */
  #settings = normalizeSettings({})
  readonly #read: Promise<void>
  /** The person knows that there is no reviewer. */
  #hasToldNone = false

  constructor(place: EditReviewsPlace) {
    this.#place = place
    this.#read = readReviewSettings(place.dir).then((settings) => {
      this.#settings = settings
    })
  }

  async settings(): Promise<ReviewSettings> {
    await this.#read
    return this.#settings
  }

  async change(patch: Partial<ReviewSettings>): Promise<ReviewSettings> {
    // Waiting for the stored settings first lets the patch lie on top of them, and keeps the
    // initial read from overwriting the change afterwards.
    const settings = normalizeSettings({ ...(await this.settings()), ...patch })
    await writeReviewSettings(this.#place.dir, settings)
    // Set only after the write, so a failed write leaves the old settings in force.
    this.#settings = settings
    return settings
  }

  /** After a turn that edited a project; in one step, so that nothing else can take hold of the chat before. */
  reviewEdit(chat: Chat, projectId: string, changed: readonly FileVersions[]): void {
    const isOff = !this.#settings.auto || appEnv("AUTO_REVIEW") === "0"
    // Once a failed review has said that no reviewer is there, later edits pass in silence. The
    // registry is asked again each time, so reviews resume when one gets installed.
    if (isOff || (this.#hasToldNone && this.#hasNoReviewer())) return
    // If a pass is under way, this edit waits for its end and is reviewed only if neither a turn
    // nor another pass holds the chat by then.
    if (!chat.pass) this.#start(chat, projectId, "auto", changed)
    // The agent went on by itself under the reviewer's eyes. What that one finds comes first.
    else void chat.pass.done.then(() => !chat.turn && !chat.pass && this.reviewEdit(chat, projectId, changed))
  }

  /** The person asks for one, whatever the settings say. */
  async request(id: string): Promise<ReviewItem> {
    const { store, projects } = this.#place
    await store.ready
    const chat = store.get(id)
    // A chat without a project of its own is reviewed for the project of its latest changes item.
    const projectId = chat.meta.projectId ?? (await this.#lastChanged(chat))
    // These checks follow the awaits, since the chat can be taken meanwhile. No await may come
    // between them and the start.
    if (chat.pass) throw new Failure("busy", "A review is already running in this chat.")
    if (chat.turn) {
      throw new Failure("busy", "Wait for the agent to finish, or stop it, before asking for a review.")
    }
    if (!projectId || !projects.ids().includes(projectId)) {
      const next = "Open one in the editor and ask the agent to edit it first."
      throw new Failure("no-project", `This chat has no project to review. ${next}`)
    }
    return this.#start(chat, projectId, "manual")
  }

  /** Ends once the chat is free again; false when no review runs. */
  async cancel(id: string): Promise<boolean> {
    // The pass is kept in hand because the chat's own field is cleared before done resolves.
    const { pass } = this.#place.store.get(id)
    pass?.abort.abort()
    await pass?.done
    return pass !== undefined
  }

  #start(
    chat: Chat,
    projectId: string,
    trigger: ReviewItem["trigger"],
    changed: readonly FileVersions[] = [],
  ): ReviewItem {
    const { store, began, ended } = this.#place
    const card = { id: newItemId("rv"), kind: "review", projectId, trigger, at: Date.now() } as const
    const item: ReviewItem = { ...card, status: "running", stage: "preparing" }
    // The run needs the pass before its promise exists, so done holds a placeholder until it is
    // replaced further down in this same step.
    const pass: ReviewPass = { item, abort: new AbortController(), done: Promise.resolve() }
    chat.pass = pass
    began(chat)
    // Kept from its start on: should the app end now, the chat still tells of it.
    store.emit(chat, { type: "item.completed", item })
    store.announce(chat)
    // The run turns a failed review into a card by itself; this catch takes what is thrown beyond
    // that, so that the chat is freed in either case.
    pass.done = this.#run(chat, pass, changed)
      .catch((error) => log("error", `[agent] review of chat ${chat.meta.id}: ${error.stack}`, "agent"))
      .then(() => {
        // After a handover the chat may already have been let go and taken by another pass, which
        // this call leaves alone.
        release(chat, pass)
        store.announce(chat)
        ended(chat)
      })
    return item
  }

  async #run(chat: Chat, pass: ReviewPass, changed: readonly FileVersions[]): Promise<void> {
    const { store, reviewer, looks } = this.#place
    const { id, projectId } = pass.item
    // Filled by the look handler while the review runs, and read when the card is closed.
    const looked: ToolImage[] = []
    // The card's id is also the run id given to the reviewer, which is how looks find their way to
    // this card.
    const stop = looks.watch(id, (look) => this.#look(chat, pass, look, looked))
    // A function, so that the time and the pictures are those of the moment the review ends.
    const end = () => ({ stage: undefined, ...(looked.length > 0 && { looked }), endedAt: Date.now() })
    try {
      const { items } = await store.transcript(chat)
      const text = chatBrief(items, await this.#briefOf(projectId))
      const review = await reviewer.review({
        ...{ projectId, runId: id, signal: pass.abort.signal, activeScene: true, compileErrorAsFinding: true },
        editedScenes: await this.#scenesIn(projectId, changed),
        ...(text && { brief: { text, source: "chat" } }),
        order: reviewOrder(await this.settings(), chat.meta.harness),
        onStage: (stage, who) => this.#show(chat, pass, { stage, ...who }),
      })
      // A reviewer may still return after a cancel. Throwing here keeps its verdict off the card,
      // which then says canceled.
      pass.abort.signal.throwIfAborted()
      const { issues, summary, notChecked, harness, label, scene } = review
      const hasIssues = issues.length > 0
      this.#finish(chat, pass, {
        ...end(),
        ...(harness && { reviewer: label }),
        ...(scene && { scene }),
        ...{ status: hasIssues ? "issues" : "passed", summary, issues, notChecked },
        ...(hasIssues && { sent: true }),
      })
      const verdict = `${review.verdict}, ${issues.length} issues (${harness ?? "does not compile"})`
      log("info", `[agent] review of chat ${chat.meta.id}: ${verdict}`, "agent")
      // The card is complete before the findings go out. A failed send is caught inside the
      // handover, as it would otherwise turn the verdict into a failed review.
      if (hasIssues) await this.#handOver(chat, pass, followUp(review))
    } catch (error) {
      this.#finish(chat, pass, { ...end(), ...this.#outcomeOf(chat, pass, error) })
    } finally {
      stop()
    }
  }

  async #handOver(chat: Chat, pass: ReviewPass, text: string): Promise<void> {
    const { store, turns } = this.#place
    if (!store.holds(chat)) return
    // A pass holds the chat as a turn does, so it lets go before the next turn is asked for.
    release(chat, pass)
    try {
      await turns.send(chat.meta.id, { text, origin: "review", projectId: pass.item.projectId })
    } catch (error) {
      // The card already says sent; only that is taken back, and its status and issues stay.
      this.#finish(chat, pass, { sent: false })
      const why = (error as Error).message
      log("warn", `[agent] review findings of chat ${chat.meta.id} not sent: ${why}`, "agent")
    }
  }

  #outcomeOf(chat: Chat, pass: ReviewPass, error: unknown): Partial<ReviewItem> {
    // Asked first, because a canceled review can surface as just about any error.
    if (pass.abort.signal.aborted) return { status: "canceled", error: "Review stopped." }
    log("warn", `[agent] review of chat ${chat.meta.id} failed: ${(error as Error).message}`, "agent")
    // Set anew with each failure, so it turns false again when a reviewer has appeared, and the
    // real reason is told.
    this.#hasToldNone = this.#hasNoReviewer()
    return { status: "failed", error: this.#hasToldNone ? NO_REVIEWER : reviewFailure(error) }
  }

  #look(chat: Chat, pass: ReviewPass, { tool, phase, images = [] }: ReviewLook, looked: ToolImage[]): void {
    if (phase === "start") this.#show(chat, pass, { stage: tool })
    // Takes only what still fits: with four kept and three new, slice(0, 2) adds two; with six
    // kept it adds none.
    for (const { png } of images.slice(0, LOOKED_MAX - looked.length)) {
      const data = Buffer.from(png).toString("base64")
      looked.push(this.#place.attachments.asFile({ mediaType: "image/png", data }))
    }
    // A copy, so that later pushes do not change an item already emitted.
    if (images.length > 0) this.#show(chat, pass, { looked: [...looked] })
  }

  /** How it goes on is only for the windows. */
  #show(chat: Chat, pass: ReviewPass, changes: Partial<ReviewItem>): void {
    // A stage or look that arrives late must not set a finished card running again.
    if (pass.item.status !== "running") return
    pass.item = { ...pass.item, ...changes }
    this.#place.store.emit(chat, { type: "item.started", item: pass.item })
  }

  /**
   * Works on a finished card too, which the handover needs to correct it.
   */
  #finish(chat: Chat, pass: ReviewPass, changes: Partial<ReviewItem>): void {
    pass.item = { ...pass.item, ...changes }
    this.#place.store.emit(chat, { type: "item.completed", item: pass.item })
  }

  #hasNoReviewer(): boolean {
    const known = this.#place.harnesses.list().filter(({ id }) => REVIEW_HARNESSES.some((harness) => harness === id))
    // A program not yet checked counts as possibly there. If the list has none of the review
    // programs, every() is true and there is no reviewer.
    return known.every(({ status, checkedAt }) => status === "not-installed" && checkedAt !== undefined)
  }

  async #lastChanged(chat: Chat): Promise<string | undefined> {
    const { items } = await this.#place.store.transcript(chat)
    const last = items.findLast((item) => item.kind === "changes")
    return last?.kind === "changes" ? last.projectId : undefined
  }

  async #scenesIn(projectId: string, changed: readonly FileVersions[]): Promise<string[]> {
    // An asked-for review brings no changed files, so it names no scenes and the project is not
    // read for them.
    if (changed.length === 0) return []
    const { files } = await readTracked(this.#place.projects.get(projectId).dir)
    return editedScenes(changed, files)
  }

  async #briefOf(projectId: string): Promise<string> {
    const project = this.#place.projects.records.find(({ id }) => id === projectId)
    return project ? readFile(join(project.dir, "brief.md"), "utf8").catch(ifUnreadable("")) : ""
  }
}

function release(chat: Chat, pass: ReviewPass): void {
  if (chat.pass === pass) chat.pass = undefined
}
