import { chmod } from "node:fs/promises"
import { isRecord } from "../../shared/is-record"
import type { Platform } from "../../shared/publish/draft"
import { readAppState, writeAppState } from "../files/app-state/app-state"
import { jsonText } from "../files/content/json"
import { serial } from "../files/serial"
import { log } from "../log/log"
import type { Cipher } from "../secrets"

/** What people see of an account. */
export interface Profile {
  id: string
  name: string
  handle?: string
  /** A small picture, as data. */
  avatar?: string
  url?: string
}

export interface Connection {
  platform: Platform
  profile: Profile
  /** Gets new access tokens. It is in the clear in memory only. */
  secret: string
  scope?: string
  connectedAt: number
  /** When the profile was last read from the platform. */
  profileAt?: number
  /** The platform takes the secret no more: only the person can allow a new one. */
  hasEnded?: boolean
}

/** As it lies on disk. */
type SavedConnection = Connection & { sealed: "safe" }

export const KEYRING_LOCKED =
  "The system's keyring is locked, and the sign-in to your YouTube channel rests in it. Unlock the keyring, then try again."

/** Whoever waits for the keyring's password isn't held up at each question. */
const ASK_AGAIN_MS = 1000

/** The accounts that are connected on this computer, one for each platform. Their secrets rest sealed. */
export class ConnectionStore {
  #list: Promise<Connection[]> | undefined
  /** Those that wait for the system's keyring to be unlocked. */
  #locked: SavedConnection[] = []
  #askedAt = 0

  constructor(
    private readonly file: string,
    private readonly cipher: Cipher,
  ) {}

  async get(platform: Platform): Promise<Connection | undefined> {
    return (await this.#load()).find((connection) => connection.platform === platform)
  }

  async all(): Promise<Connection[]> {
    return [...(await this.#load())]
  }

  /** Accounts that are there, and can't be used until the person unlocks the system's keyring. */
  async locked(): Promise<Omit<Connection, "secret">[]> {
    await this.#load()
    return this.#locked.map(({ secret: _, ...known }) => known)
  }

  /**
   * Takes the place of an earlier account of the platform. Answers false where this system can't seal the secret: then
   * the connection lasts as long as the app runs.
   */
  async set(connection: Connection): Promise<boolean> {
    const others = (await this.#load()).filter(({ platform }) => platform !== connection.platform)
    const isKept = await this.#keep([...others, connection])
    this.#forgetLocked(connection.platform)
    return isKept
  }

  async remove(platform: Platform): Promise<void> {
    const others = (await this.#load()).filter((connection) => connection.platform !== platform)
    this.#forgetLocked(platform)
    await this.#keep(others)
  }

  #forgetLocked(platform: Platform): void {
    this.#locked = this.#locked.filter((connection) => connection.platform !== platform)
  }

  async #load(): Promise<Connection[]> {
    // What couldn't be read may be there a moment later.
    this.#list ??= this.#read().catch((error) => {
      this.#list = undefined
      throw error
    })
    const list = await this.#list
    if (this.#locked.length === 0 || Date.now() - this.#askedAt < ASK_AGAIN_MS) return list
    const locked = this.#locked
    this.#locked = []
    list.push(...locked.flatMap((saved) => this.#opened(saved)))
    return list
  }

  async #read(): Promise<Connection[]> {
    const { accounts } = await readAppState<{ accounts?: unknown }>(this.file, {}, isRecord)
    return (Array.isArray(accounts) ? accounts : []).flatMap((saved) => this.#opened(saved))
  }

  /** Nothing for one that was sealed elsewhere; one whose keyring is locked is opened once that isn't any more. */
  #opened(saved: SavedConnection): Connection[] {
    try {
      const { platform, profile, secret, scope, connectedAt, profileAt = connectedAt, hasEnded } = saved
      const opened = this.cipher.decrypt(Buffer.from(secret, "base64"))
      const known = { platform, profile, secret: opened, scope, connectedAt, profileAt }
      return [hasEnded === true ? { ...known, hasEnded } : known]
    } catch (error) {
      if (isRecord(saved) && isRecord(saved.profile) && !this.cipher.available()) {
        this.#locked.push(saved)
        this.#askedAt = Date.now()
      } else {
        const why = (error as Error).message
        log("warn", `[social] could not open the saved ${Object(saved).platform} account: ${why}`)
      }
      return []
    }
  }

  /** One save at a time, or an account that was removed could come back. */
  async #keep(list: Connection[]): Promise<boolean> {
    const before = await this.#load()
    this.#list = Promise.resolve(list)
    const canSeal = this.cipher.available()
    try {
      await serial(`accounts#${this.file}`, async () => {
        // What can't be sealed now takes the place of nothing that is.
        const accounts = canSeal ? (await this.#load()).map((connection) => this.#sealed(connection)) : this.#locked
        await writeAppState(this.file, jsonText({ accounts }))
        await chmod(this.file, 0o600).catch(() => {})
      })
    } catch (error) {
      this.#list = Promise.resolve(before)
      throw error
    }
    return canSeal
  }

  #sealed({ platform, profile, secret, scope, connectedAt, profileAt, hasEnded }: Connection) {
    return {
      platform,
      profile,
      secret: Buffer.from(this.cipher.encrypt(secret)).toString("base64"),
      sealed: "safe",
      ...(scope && { scope }),
      connectedAt,
      ...(profileAt && { profileAt }),
      ...(hasEnded && { hasEnded }),
    }
  }
}
