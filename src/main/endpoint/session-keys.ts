// Keys of the sessions that the app starts itself: one for a chat, for its background review, or for a reviewer. The
// endpoint knows by the key who calls, whatever the address says, and the key ends with its session.

import { randomBytes } from "node:crypto"
import { isAuthorized, proofOfKey } from "./token"

/** Whom a key was opened for. */
export interface Insider {
  /** The in-app chat that the session belongs to. */
  chatId?: string
  /** A chat's background review of memory and skills. */
  review?: boolean
  /** The reviewer of somebody's work, who only looks at it. */
  reviewPass?: boolean
  /** The name that whoever waits for that review gave it. */
  run?: string
  /** All that a reviewer's tools reach: nobody is there to be asked for more. */
  folders?: readonly string[]
  /** Where a reviewer's tools leave the files that it then reads. */
  output?: string
}

export interface SessionKey {
  /** What the agent program shows. */
  readonly token: string
  /** Refuses the key from now on, and closes what was opened with it. */
  end(): void
}

export interface KeyHolder extends Insider {
  /** Fires when the key ends. */
  ended: AbortSignal
}

export class SessionKeys {
  readonly #holders = new Map<string, KeyHolder>()

  open(insider: Insider): SessionKey {
    const token = randomBytes(32).toString("base64url")
    const ending = new AbortController()
    this.#holders.set(token, { ...insider, ended: ending.signal })
    return {
      token,
      end: () => {
        this.#holders.delete(token)
        ending.abort()
      },
    }
  }

  /** Who shows this header; always the same record for the same key. */
  holder(authorization: string | undefined): KeyHolder | undefined {
    for (const [token, holder] of this.#holders) if (isAuthorized(authorization, token)) return holder
  }

  /** Shows a client that the app has its key, without knowing yet which one it is. */
  proofs(port: number, challenge: string): string[] {
    return [...this.#holders.keys()].map((token) => proofOfKey(token, port, challenge))
  }
}
