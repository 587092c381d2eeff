/*
 * Keeps the app's YouTube connection and hands it to the publish queue and to the code for video
 * dates. A sign-in runs from the browser page through a check of scopes and channel into the
 * store, and from there calls get their API client by way of one lookup, which keeps a client for
 * as long as the stored secret stays the same. Errors, the running attempt and locked accounts are
 * gathered into one state, which is sent to windows when it changes. Load starts the queue and a
 * daily look at the profile, and stop ends both along with an open sign-in.
 */
import { EventEmitter } from "node:events"
import { join } from "node:path"
import { Failure } from "../../shared/failure"
import type { Plan, PlanPatch } from "../../shared/plan/plan"
import { PLATFORM_LABELS, type Platform } from "../../shared/publish/draft"
import type { PublishJobView, PublishRecord } from "../../shared/publish/job"
import { exists } from "../files/paths"
import { serial } from "../files/serial"
import { log } from "../log/log"
import type { Cipher } from "../secrets"
import { type Connection, ConnectionStore, KEYRING_LOCKED, type Profile } from "./accounts"
import { type DateUses, followVideo, saidDate } from "./dates/dates"
import {
  askForHeldVideos,
  moveDate,
  otherChannel,
  refreshScheduled,
  reschedule,
  type ScheduleUses,
  settleStage,
} from "./dates/scheduled"
import { mediaFacts } from "./media-facts"
import type { PublishJob } from "./queue/job"
import { Publisher } from "./queue/queue"
import type { FilmFile } from "./queue/wait-for-export"
import { saveRecord } from "./records"
import { type Category, type Playlist, YouTubeApi } from "./youtube/api"
import { DISCONNECTED, outspoken, reasonOf, YouTubeError } from "./youtube/errors"
import { GOOGLE_URLS, type GoogleUrls, revoke, type TokenSet, YOUTUBE_SCOPES } from "./youtube/google"
import { youtubeRunner } from "./youtube/runner"
import { type SignIn, startSignIn } from "./youtube/sign-in"
import type { YouTubeRunnerOptions } from "./youtube/uses"

export interface PublishingUses {
  userData: string
  cipher: Cipher
  /** Opens a page in the person's browser. */
  open(address: string): Promise<unknown>
  /** Gives an export's file once it is whole. */
  waitForExport(exportJobId: string): Promise<FilmFile>
  /**
   * A throw or an empty answer is read here as a project that isn't on the list, so an
   * implementation may throw for an unknown id.
   */
  projectDir(projectId: string): string
  plan(projectId: string): Promise<Plan | undefined>
  setPlan(projectId: string, patch: PlanPatch): Promise<unknown>
  publishTime(projectId: string): Promise<string>
  datesChanged?(): void
  urls?: GoogleUrls
  /** How long it waits for the service, for who can't. */
  pace?: Pick<YouTubeRunnerOptions, "retry" | "pollMs" | "chunkBytes">
}

/**
 * Built field by field from a stored connection, so that the secret and the scope stay out of what
 * windows receive.
 */
export interface ConnectedAccount {
  platform: Platform
  profile: Profile
  connectedAt: number
  /** The person has to allow it once more. */
  hasEnded?: boolean
  /** The person has to unlock the system's keyring first. */
  isLocked?: boolean
}

/** What windows know of the accounts. */
export interface AccountsState {
  accounts: ConnectedAccount[]
  /** The platform whose page is open in the browser. */
  connecting: Platform | null
  error?: { platform: Platform; message: string; help?: string }
  /** A connection that this computer can't keep past the app's end. */
  isForNow?: boolean
}

interface PublishingEvents {
  changed: [state: AccountsState]
  job: [job: PublishJobView]
  /** Jobs that have left the queue. */
  gone: [jobs: string[]]
  /** An agent filled in a scene's form. */
  draft: [project: string, scene: string]
}

/**
 * One run of connect. The sign-in is missing until startSignIn has resolved, and a cancel finds
 * nothing to end before that.
 */
interface Attempt {
  platform: Platform
  signIn?: SignIn
  isCanceled: boolean
}

const DAY_MS = 86_400_000
/** What was read from the service may be kept no longer without a look. */
const PROFILE_MAX_AGE_MS = 30 * DAY_MS
/**
 * Stands in for a name that has grown too old. It is also compared with the stored name, to tell
 * that the swap has been made.
 */
const EXPIRED_NAME = "Your YouTube channel"
const OPTIONS_TTL_MS = 5 * 60_000

/** The connected accounts and all publishing: from this computer straight to the platform, by the person alone. */
export class Publishing extends EventEmitter<PublishingEvents> {
  readonly store: ConnectionStore
  readonly publisher: Publisher
  readonly #uses: PublishingUses
  readonly #fetch = outspoken(fetch)
  readonly #urls: GoogleUrls
  /**
   * Set for as long as a sign-in runs, and serves as the lock against a second one.
   */
  #connecting: Attempt | undefined
  #error: AccountsState["error"]
  /**
   * True when the store answered that it couldn't keep the latest connection; the state shows it
   * only while there is an account.
   */
  #isForNow = false
  /**
   * What the last state told windows about locked accounts, so that a later lookup can notice that
   * this has changed.
   */
  #wasLocked = false
  /**
   * Tied to the refresh token it was made with. A stored connection with another secret makes it
   * stale.
   */
  #client: { secret: string; api: YouTubeApi } | undefined
  #options: { playlists: Playlist[]; categories: Category[]; at: number } | undefined
  #daily: NodeJS.Timeout | undefined

  constructor(uses: PublishingUses) {
    super()
    this.#uses = uses
    this.#urls = uses.urls ?? GOOGLE_URLS
    this.store = new ConnectionStore(join(uses.userData, "connected-accounts.json"), uses.cipher)
    // The callbacks read the connection and the project list when they are called, not now, so a
    // job that starts later works with the accounts of that moment.
    this.publisher = new Publisher({
      file: join(uses.userData, "publish-queue.json"),
      cipher: uses.cipher,
      runners: {
        youtube: youtubeRunner({
          ...uses.pace,
          api: (account) => this.#channelOf(account),
          fetch: this.#fetch,
          probe: mediaFacts,
          saidDate: ({ projectId, sceneId }) => saidDate(this.#scheduleUses, projectId, sceneId),
          followed: ({ projectId, sceneId }, fate) => followVideo(this.#scheduleUses, projectId, sceneId, fate),
          settle: (projectId) => settleStage(this.#scheduleUses, projectId),
          isListed: (projectId) => this.#isListed(projectId),
        }),
      },
      waitForExport: (id) => uses.waitForExport(id),
      record: (job, record) => this.#recordOf(job, record),
      // Jobs of a project that is off the list are still told of, with a mark, so windows can tell
      // them apart.
      changed: (job) => this.emit("job", this.#isListed(job.projectId) ? job : { ...job, isOffList: true }),
      gone: (ids) => this.emit("gone", ids),
    })
  }

  async load(): Promise<void> {
    void this.refreshProfile()
    const daily = () => {
      this.publisher.trim()
      void this.refreshProfile()
    }
    // A second load keeps the timer that is there, and unref lets the process end while it waits.
    this.#daily ??= setInterval(daily, DAY_MS).unref()
    // A queue that can't be read is logged and goes no further, so the caller's start isn't
    // stopped by it.
    await this.publisher.load().catch((error) => {
      log("warn", `[publish] could not read the publish queue: ${error.message}`)
    })
  }

  async stop(): Promise<void> {
    clearInterval(this.#daily)
    this.#connecting?.signIn?.cancel()
    await this.publisher.stop()
  }

  async state(): Promise<AccountsState> {
    const known = (await this.store.all()).map((account) => ({ ...account, isLocked: false }))
    const locked = (await this.store.locked()).map((account) => ({ ...account, isLocked: true }))
    const accounts = [...known, ...locked].map(({ platform, profile, connectedAt, hasEnded, isLocked }) => ({
      ...{ platform, profile, connectedAt },
      ...(hasEnded && { hasEnded }),
      ...(isLocked && { isLocked }),
    }))
    this.#wasLocked = locked.length > 0
    const ended = accounts.find(({ hasEnded }) => hasEnded)
    // A failure of the last connect or disconnect comes before an ended access. The latter is
    // worked out from the stored accounts each time, so it goes by itself once the account is
    // connected again.
    const error = this.#error ?? (ended && { platform: ended.platform, message: DISCONNECTED, help: "reconnect" })
    return {
      accounts,
      connecting: this.#connecting?.platform ?? null,
      ...(error && { error }),
      ...(this.#isForNow && accounts.length > 0 && { isForNow: true }),
    }
  }

  /** Asks the person in their browser. It ends when they have answered; whatever went wrong stands in the state. */
  async connect(platform: Platform): Promise<AccountsState> {
    const earlier = await this.store.get(platform)
    // A second call doesn't start another sign-in: it opens the page of the running one again, if
    // there is one yet, and returns at once without waiting for the answer.
    if (this.#connecting) {
      const { signIn } = this.#connecting
      if (signIn) await this.#openPage(signIn)
      return this.state()
    }
    // Only a connection that exists can have its channel changed under a running publish, so a
    // first connect isn't held up.
    if (earlier) this.#refuseWhilePublishing(platform, "connect again")
    const attempt: Attempt = { platform, isCanceled: false }
    // Nothing is awaited between the check of #connecting and this line, so two calls at once
    // can't both get here.
    this.#connecting = attempt
    this.#error = undefined
    try {
      // Stored on the attempt before anything else is awaited, because cancelConnect and stop
      // reach the sign-in through it.
      attempt.signIn = await startSignIn({ fetch: this.#fetch, urls: this.#urls })
      await this.#tell()
      await this.#openPage(attempt.signIn)
      await this.#keep(platform, await attempt.signIn.tokens)
    } catch (error) {
      const { message, help = "youtube" } = error as Error & { help?: string }
      attempt.signIn?.cancel()
      // Both a cancel and a real failure end here; the flag alone keeps a cancel from showing as
      // an error.
      if (attempt.isCanceled) log("info", `[social] connecting ${platform} was cancelled`)
      else {
        this.#error = { platform, message, help }
        log("warn", `[social] connecting ${platform} failed: ${message}`)
      }
    } finally {
      // Cleared before windows are told, or they would go on showing a sign-in that is over.
      this.#connecting = undefined
      await this.#tell()
    }
    return this.state()
  }

  cancelConnect(): void {
    if (!this.#connecting?.signIn) return
    // Set before the cancel, so that connect already finds it when its wait for the tokens fails.
    this.#connecting.isCanceled = true
    this.#connecting.signIn.cancel()
  }

  async disconnect(platform: Platform): Promise<AccountsState> {
    this.#refuseWhilePublishing(platform, "disconnect")
    const connection = await this.store.get(platform)
    this.#error = undefined
    // The local copy goes before Google is asked, so the account is gone here even if revoking
    // fails. The connection was read earlier because its secret is still needed for that call.
    await this.store.remove(platform)
    this.#forget()
    if (connection) {
      await revoke(this.#fetch, this.#urls, connection.secret).catch((error) => {
        const page = "https://myaccount.google.com/permissions"
        const message = `Disconnected here, but Google could not be reached to end Pelmor's access (${reasonOf(error)}). Remove Pelmor at ${page}.`
        this.#error = { platform, message, help: "disconnect" }
      })
    }
    log("info", `[social] disconnected ${platform}`)
    await this.#tell()
    return this.state()
  }

  /** The channel's playlists, and the categories of a region. */
  async youtubeOptions(region: string, fresh = false): Promise<{ playlists: Playlist[]; categories: Category[] }> {
    const known = this.#options
    if (known && !fresh && Date.now() - known.at < OPTIONS_TTL_MS) return known
    const { api } = await this.#channel()
    // Anything but two capital letters falls back: "DE" stays as it is, while "de" and "DEU"
    // become "US".
    const country = /^[A-Z]{2}$/.test(region) ? region : "US"
    const [playlists, categories] = await Promise.all([api.playlists(), api.categories(country)])
    // Another channel may have been connected meanwhile.
    if (this.#client?.api === api) this.#options = { playlists, categories, at: Date.now() }
    return { playlists, categories }
  }

  /** Which dates and stages projects have for their videos. */
  get dates(): DateUses {
    return this.#scheduleUses
  }

  /** The videos of a scene that still wait for their time, as YouTube says now. */
  async heldVideos(projectId: string, scene: string): Promise<PublishRecord[]> {
    return askForHeldVideos(this.#scheduleUses, projectId, scene)
  }

  async refreshScheduled(projectId: string): Promise<boolean> {
    // Without a connection there is nobody to ask, so it answers false and doesn't throw as
    // #channel would.
    if (!(await this.store.get("youtube"))) return false
    return refreshScheduled(this.#scheduleUses, projectId)
  }

  reschedule(projectId: string, postId: string) {
    // moveDate uses the same key: for a project "p1" both pass "reschedule#p1", and another
    // project has a key of its own.
    return serial(`reschedule#${projectId}`, () => reschedule(this.#scheduleUses, projectId, postId))
  }

  moveDate(projectId: string, publishAt: string | null, scene?: string) {
    return serial(`reschedule#${projectId}`, () => moveDate(this.#scheduleUses, projectId, publishAt, scene))
  }

  /** Reads name and picture anew once a day; those that nobody could read for a month go. */
  async refreshProfile(now = Date.now()): Promise<void> {
    const connection = await this.store.get("youtube")
    if (!connection) return
    // Counted from the last successful read, or from connecting if there was none. At 23 hours
    // nothing happens; at 25 hours the channel is read; at 30 days a failed read also costs the
    // name.
    const age = now - (connection.profileAt ?? connection.connectedAt)
    if (age < DAY_MS) return
    // The person may connect another channel or disconnect while the service is answering. Without
    // this check the old connection would be written over the new one.
    const isSame = async () => (await this.store.get("youtube"))?.secret === connection.secret
    try {
      const profile = await (await this.#channel()).api.channel()
      if (!(await isSame())) return
      // A successful read proves that the access works, so an earlier mark of its end is taken
      // away.
      await this.store.set({ ...connection, profile, profileAt: now, hasEnded: undefined })
    } catch (error) {
      log("warn", `[social] could not refresh the YouTube channel: ${(error as Error).message}`)
      if (age >= PROFILE_MAX_AGE_MS && (await isSame()) && connection.profile.name !== EXPIRED_NAME) {
        // Read again because the failed call may have led #noteEnd to store the end of the access
        // meanwhile; the older copy would undo that.
        const latest = (await this.store.get("youtube"))!
        // The id stays, since jobs are matched to their channel by it. profileAt stays too, so the
        // age keeps growing and the next daily look tries again.
        await this.store.set({ ...latest, profile: { id: connection.profile.id, name: EXPIRED_NAME } })
      }
    }
    await this.#tell()
  }

  /** Who knows the address could answer, so no message and no log names it. */
  async #openPage(signIn: SignIn): Promise<void> {
    const page = signIn.page()
    await this.#uses.open(page).catch((error) => {
      throw new Error(error.message.replace(page, "the sign-in page"))
    })
  }

  /** Keeps what the person allowed, if it is enough. */
  async #keep(platform: Platform, access: Awaited<SignIn["tokens"]>): Promise<void> {
    const granted = (access.scope ?? "").split(/\s+/)
    // The person can untick single permissions on Google's page, so tokens alone don't show that
    // uploads are allowed.
    if (!YOUTUBE_SCOPES.every((scope) => granted.includes(scope))) {
      throw new Error(
        "Google did not give Pelmor access to manage your YouTube videos, which it needs to upload. Connect again and leave that box ticked on Google's page.",
      )
    }
    const { refreshToken: secret } = access
    if (!secret) throw new Error("Google did not give Pelmor a lasting sign-in. Connect again.")
    const api = this.#apiFor(secret, access)
    // Read before anything is stored: if this fails, the earlier connection and its client are
    // still in place.
    const profile = await api.channel()
    const earlier = await this.store.get(platform)
    const now = Date.now()
    const connection: Connection = { platform, profile, secret, scope: access.scope, connectedAt: now, profileAt: now }
    this.#isForNow = !(await this.store.set(connection))
    // Drops the playlists and client of the channel before. It has to come ahead of the next line,
    // which keeps the new client with its fresh access token.
    this.#forget()
    this.#client = { secret, api }
    // Another channel takes the place of the one before, whose permission shall not linger.
    if (earlier && earlier.secret !== secret) revoke(this.#fetch, this.#urls, earlier.secret).catch(() => {})
    log("info", `[social] connected YouTube channel ${profile.id}`)
  }

  async #channel(): Promise<{ api: YouTubeApi; account: string; name: string }> {
    const connection = await this.store.get("youtube")
    if (!connection) {
      const why = (await this.#isLocked())
        ? KEYRING_LOCKED
        : "No YouTube channel is connected. Connect one in Settings > Connected Accounts, then retry."
      throw new YouTubeError(why, { fatal: true, help: "youtube" })
    }
    // Somebody has unlocked the keyring since windows were told of the account.
    if (this.#wasLocked) await this.#tell()
    const { secret, profile } = connection
    // After a reconnect the secrets differ and a new client is made; otherwise the same one serves
    // every caller.
    if (this.#client?.secret !== secret) {
      this.#client = { secret, api: this.#apiFor(secret) }
    }
    return { api: this.#client.api, account: profile.id, name: profile.name }
  }

  async #isLocked(): Promise<boolean> {
    return (await this.store.locked()).length > 0
  }

  /** The channel that a publish goes to. */
  async connected(): Promise<Connection> {
    // Gives the whole connection, secret included, so it must not be passed on to windows. Unlike
    // #channel it fails with a Failure, not with the runner's kind of error.
    const connection = await this.store.get("youtube")
    if (connection) return connection
    if (await this.#isLocked()) throw new Failure("unavailable", KEYRING_LOCKED)
    throw new Failure("unavailable", "No YouTube channel is connected. Connect one in Settings > Connected Accounts.")
  }

  #apiFor(refreshToken: string, access?: TokenSet): YouTubeApi {
    // Bound to the token this client was made with, so a late report from an old client can't mark
    // a newer connection as ended.
    const hasEnded = () => {
      this.#noteEnd(refreshToken).catch((error) => log("warn", `[social] could not keep that access ended: ${error}`))
    }
    return new YouTubeApi({ fetch: this.#fetch, urls: this.#urls, refreshToken, access, hasEnded })
  }

  /** A job goes to the channel that it was started for, or nowhere. */
  async #channelOf({ id, name }: { id: string; name: string }): Promise<YouTubeApi> {
    const { api, account } = await this.#channel()
    // A job started for channel A fails once B is connected; without this its video would go to B.
    if (account !== id) throw otherChannel(name)
    return api
  }

  get #scheduleUses(): ScheduleUses {
    // These functions are taken off the object they came with, so they must not rely on it as
    // their `this`.
    const { projectDir, plan, setPlan, publishTime, datesChanged } = this.#uses
    const record = (projectId: string, record: PublishRecord) => this.#record(projectId, record)
    return { channel: () => this.#channel(), dir: projectDir, plan, setPlan, publishTime, datesChanged, record }
  }

  /** A project that was taken off the list still has its folder, and what went out of it belongs there. */
  async #recordOf({ projectId, dir }: PublishJob, record: PublishRecord): Promise<void> {
    if (this.#isListed(projectId)) return this.#record(projectId, record)
    // If the folder is gone as well, nothing is written, but the queue still learns what became of
    // the video.
    if (dir && (await exists(dir))) await saveRecord(dir, record)
    this.publisher.follow(record)
  }

  #isListed(projectId: string): boolean {
    try {
      return Boolean(this.#uses.projectDir(projectId))
    } catch {
      return false
    }
  }

  async #record(projectId: string, record: PublishRecord): Promise<void> {
    // Saved first: if writing fails, the queue isn't told of something that the project's records
    // don't hold.
    await saveRecord(this.#uses.projectDir(projectId), record)
    this.publisher.follow(record)
  }

  #refuseWhilePublishing(platform: Platform, then: string): void {
    if (this.publisher.active(platform).length === 0) return
    const name = PLATFORM_LABELS[platform]
    throw new Failure("busy", `A publish to ${name} is under way. Cancel it, or let it finish, then ${then}.`)
  }

  /** It is kept: a restart would offer to publish where nothing can be. */
  async #noteEnd(secret: string): Promise<void> {
    const connection = await this.store.get("youtube")
    // Passes over a secret that has been replaced, and an end already noted, so several failing
    // calls in a row lead to one write and one message.
    if (connection?.secret !== secret || connection.hasEnded) return
    await this.store.set({ ...connection, hasEnded: true })
    await this.#tell()
  }

  /**
   * Both belong to one connection and have to go together, or one channel's playlists could be
   * offered for another.
   */
  #forget(): void {
    this.#client = undefined
    this.#options = undefined
  }

  async #tell(): Promise<void> {
    this.emit("changed", await this.state())
  }
}
