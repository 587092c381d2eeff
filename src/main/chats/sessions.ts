import { rm, stat } from "node:fs/promises"
import { join } from "node:path"
import { notice } from "../../shared/chat/event"
import { mcpUrl } from "../endpoint/address"
import type { SessionKey, SessionKeys } from "../endpoint/session-keys"
import { ifMissing } from "../files/if-missing"
import { isAuthFailure } from "../harness/agent-failures"
import { placesIn } from "../harness/cage/enter"
import { sweepCages } from "../harness/cage/sweep"
import { holdOf } from "../harness/folder-rule/confinement"
import { sandboxFallback } from "../harness/folder-rule/session-folder"
import { harnessLabel } from "../harness/harnesses"
import type { HarnessRegistry } from "../harness/registry"
import { type Driver, ResumeError, type Session, type SessionOptions, type TurnOutcome } from "../harness/session"
import type { LinkedMedia } from "../library/links/linked-media"
import { log } from "../log/log"
import type { Chat, ChatStore } from "./chat-store"
import type { Briefing, BriefingPlace } from "./context/briefing"
import { paragraphs } from "./context/message"
import type { PluginFolders } from "./context/plugin-folder"
import { folderPolicy } from "./folder-policy"

/** An agent program that nobody talks to is closed after this. */
const IDLE_MS = 10 * 60_000
const RESEARCH_WEB_TOOLS = ["WebSearch", "WebFetch"]

export const STARTED_FRESH = "Previous session not found — started fresh (the conversation so far is passed along)."

export interface OpenSession {
  readonly session: Session
  /** It has carried a message, so it knows what the first one brings. */
  hasSpoken: boolean
}

interface Held {
  /** What the session was opened for. */
  readonly purpose: string
  /** Opens the app's tools to it. */
  readonly key: SessionKey
  readonly opening: Promise<OpenSession>
  open?: OpenSession
  idle?: NodeJS.Timeout
}

export interface SessionsPlace extends BriefingPlace {
  store: ChatStore
  briefing: Briefing
  plugins: PluginFolders
  harnesses: HarnessRegistry
  /** The profile folder. */
  userData: string
  sessionKeys: SessionKeys
  linkedMedia: Pick<LinkedMedia, "of">
  /** Hears that an agent began to work without a message. */
  ownTurn(chat: Chat, outcome: Promise<TurnOutcome>): void
}

/** The agent programs that run for chats, at most one for each. */
export class Sessions {
  readonly #place: SessionsPlace
  readonly #held = new Map<Chat, Held>()
  readonly #sandboxDir: string
  readonly #swept: Promise<unknown>

  constructor(place: SessionsPlace) {
    this.#place = place
    this.#sandboxDir = join(place.userData, "agent-chat", "sandbox")
    // What a crash left there names folders that chats no longer have.
    this.#swept = Promise.allSettled([
      ...[this.#sandboxDir, sandboxFallback(this.#sandboxDir)].map(async (dir) =>
        rm(await dir, { recursive: true, force: true }),
      ),
      place.harnesses.cageDir && sweepCages(place.harnesses.cageDir),
    ])
  }

  /** The chat's session, which is opened if need be. */
  async get(chat: Chat): Promise<OpenSession> {
    const purpose = `${chat.meta.harness} ${Boolean(chat.meta.autoApprove)}`
    const held = this.#held.get(chat)
    if (held) {
      const session = held.open?.session
      const isUsable = held.purpose === purpose && session?.alive !== false && (await session?.reachesAll?.()) !== false
      if (isUsable) return held.opening
      await this.close(chat)
      return this.get(chat)
    }
    const key = this.#place.sessionKeys.open({ chatId: chat.meta.id })
    const fresh: Held = { purpose, key, opening: this.#open(chat, key) }
    this.#held.set(chat, fresh)
    try {
      fresh.open = await fresh.opening
      return fresh.open
    } catch (error) {
      key.end()
      if (this.#held.get(chat) === fresh) this.#held.delete(chat)
      throw error
    }
  }

  live(chat: Chat): Session | undefined {
    return this.#held.get(chat)?.open?.session
  }

  /** The live session, or the one that is opening; none when that fails. */
  async coming(chat: Chat): Promise<Session | undefined> {
    const open = await this.#held.get(chat)?.opening.catch(() => undefined)
    return open?.session
  }

  get isAnyHeld(): boolean {
    return [...this.#held.values()].some(({ open }) => open?.session.alive !== false)
  }

  async close(chat: Chat): Promise<void> {
    const held = this.#held.get(chat)
    if (!held) return
    this.#held.delete(chat)
    clearTimeout(held.idle)
    const open = await held.opening.catch(() => undefined)
    await open?.session.close().catch(() => {})
    held.key.end()
  }

  /** A session that ended by itself is not kept. */
  forgetDead(chat: Chat): void {
    if (this.live(chat)?.alive !== false) return
    this.#held.get(chat)?.key.end()
    this.#held.delete(chat)
  }

  keepAwake(chat: Chat): void {
    clearTimeout(this.#held.get(chat)?.idle)
  }

  closeWhenIdle(chat: Chat): void {
    this.keepAwake(chat)
    const held = this.#held.get(chat)
    if (held) held.idle = setTimeout(() => void this.close(chat), IDLE_MS).unref()
  }

  killAllNow(): void {
    for (const { open } of this.#held.values()) open?.session.killNow()
  }

  async #open(chat: Chat, key: SessionKey): Promise<OpenSession> {
    const { harnesses, store } = this.#place
    const { meta } = chat
    const { harness } = meta
    const options = await this.#options(chat, key)
    const { gap } = await holdOf(harness, options)
    if (!meta.sessionId && gap) store.emit(chat, notice(gap))
    const drivers = harnesses.drivers(harness)
    for (const [index, driver] of drivers.entries()) {
      try {
        return { session: await this.#openWith(driver, chat, options), hasSpoken: false }
      } catch (error) {
        const { message } = error as Error
        log("warn", `[agent] ${driver.id} failed to start: ${message}`, "agent")
        if (isAuthFailure(message)) harnesses.invalidate(harness)
        if (isAuthFailure(message) || index === drivers.length - 1) throw error
        const [why] = message.split("\n")
        const what = `Couldn't start a two-way session (${why}); using one-shot mode: no questions or steering.`
        store.emit(chat, notice(what))
      }
    }
    throw new Error(`${harnessLabel(harness)} can't run here.`)
  }

  async #openWith(driver: Driver, chat: Chat, options: SessionOptions): Promise<Session> {
    try {
      return await driver.open(options)
    } catch (error) {
      if (!(error instanceof ResumeError)) throw error
      log("warn", `[agent] ${chat.meta.harness} could not resume ${options.resume}: ${error.message}`, "agent")
      this.#place.store.emit(chat, notice(STARTED_FRESH))
      void this.#place.store.saveQuietly(chat, { sessionId: undefined })
      return driver.open({ ...options, resume: undefined })
    }
  }

  async #options(chat: Chat, key: SessionKey): Promise<SessionOptions> {
    const { store, harnesses, briefing, plugins, ownTurn } = this.#place
    const { meta, gate, box } = chat
    const { id, harness, projectId } = meta
    const { bin, env, cageDir } = await harnesses.resolve(harness)
    const { instructions, catalog, skills } = await briefing.session(meta)
    const cwd = await this.cwd(chat)
    const pluginDir = harness === "claude" ? await plugins.for(skills) : undefined
    const { userData, docsDir, projects, workspaces, linkedMedia } = this.#place
    const linked = projectId ? await linkedMedia.of(projectId) : []
    const folders = { cwd, docsDir, userData, root: projects.rootDir, workspaces: workspaces.dirs() }
    const places = await placesIn({ harness, cageDir, env }, cwd)
    await gate.setPolicy(await folderPolicy({ ...folders, skills: skills.map(({ dir }) => dir), linked, places }))
    await this.#swept
    const isOwnSession = (meta.sessionHarness ?? harness) === harness
    return {
      chatId: id,
      cwd,
      bin,
      env,
      gate,
      box,
      sandboxDir: this.#sandboxDir,
      cageDir,
      model: meta.model,
      autoApprove: Boolean(meta.autoApprove),
      mcpUrl: mcpUrl(),
      mcpToken: key.token,
      instructions: pluginDir ? instructions : paragraphs([instructions, catalog]),
      skillCatalog: catalog,
      pluginDir,
      allowTools: meta.purpose === "research" ? RESEARCH_WEB_TOOLS : undefined,
      resume: isOwnSession ? meta.sessionId : undefined,
      emit: (event) => store.emit(chat, event),
      onSessionId(sessionId) {
        if (sessionId === meta.sessionId && meta.sessionHarness === harness) return
        void store.saveQuietly(chat, { sessionId, sessionHarness: harness })
      },
      onOwnTurn: (outcome) => ownTurn(chat, outcome),
      log: (message) => log("info", `[agent] ${message}`, "agent"),
    }
  }

  /** Its project may have moved since the chat began, or be gone. */
  async cwd({ meta }: Chat): Promise<string> {
    const { projects } = this.#place
    const project = projects.records.find(({ id }) => id === meta.projectId)
    for (const dir of [meta.cwd, project?.dir]) {
      const found = dir ? await stat(dir).catch(ifMissing(undefined)) : undefined
      if (dir && found?.isDirectory()) return dir
    }
    return projects.rootDir
  }
}
