import { Failure } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"

/** What the service refused, worded for the person. */
export class YouTubeError extends Failure {
  readonly status?: number
  /** The service's own word for it, or the app's. */
  readonly reason?: string
  /** Trying again won't help. */
  readonly fatal: boolean
  /** The section of the publishing guide that does. */
  readonly help?: string

  constructor(message: string, about: { status?: number; reason?: string; fatal?: boolean; help?: string } = {}) {
    super("failed", message)
    this.status = about.status
    this.reason = about.reason
    this.fatal = about.fatal ?? false
    this.help = about.help
  }
}

/** No answer came. "fetch failed" tells nobody what to do. */
class Unreachable extends YouTubeError {
  constructor(
    readonly why: string,
    /** It never got there, so nothing came of it. */
    readonly isUnsent = false,
  ) {
    super(`YouTube could not be reached: ${why}. Check the connection, then try again.`, { help: "connection" })
  }
}

/** Says in a few words why nothing came through. */
export function reasonOf(error: unknown): string {
  const { why } = error as { why?: string }
  if (why) return why
  const message = bare(error)
  const cause = String(((error as Error).cause as Error | undefined)?.message ?? "")
  if ((error as Error).name === "TimeoutError" || /idle|ERR_TIMED_OUT/.test(message)) return "the connection stalled"
  const isNetwork = /fetch failed|ECONN|ENOTFOUND|EAI_AGAIN|network|socket|terminated|net::ERR_/i
  return isNetwork.test(`${message} ${cause}`) ? "the connection dropped" : message
}

/** An HTTP client whose failures are sentences. */
export function outspoken(http: typeof fetch): typeof fetch {
  return async (...request) => {
    try {
      return await http(...request)
    } catch (error) {
      // Whoever aborts a request gave the reason for it, and that is no error.
      throw error instanceof Error ? new Unreachable(reasonOf(error), isUnsent(error)) : error
    }
  }
}

function isUnsent({ cause }: Error): boolean {
  const { code = "" } = Object(cause) as { code?: string }
  return ["ENOTFOUND", "EAI_AGAIN", "ECONNREFUSED", "ENETUNREACH", "EHOSTUNREACH"].includes(code)
}

/** Whether what was asked for certainly didn't happen: the service refused it, or never heard of it. */
export const madeNothing = (error: unknown) =>
  error instanceof YouTubeError && (error.status !== undefined || (error instanceof Unreachable && error.isUnsent))

export const DISCONNECTED =
  "Pelmor's access to your YouTube channel has ended: it was removed in your Google account, or it expired. Connect YouTube again in Settings > Connected Accounts, then retry."

/** Until the person connects the channel again, whatever is asked fails so. */
export const hasNoAccess = (error: unknown) => (error as YouTubeError).status === 401

export const NO_CHANNEL =
  "This Google account has no YouTube channel. Create one at youtube.com (or pick the account that owns your channel), then connect again."

const REASONS: Record<string, { sentence?: string; help?: string }> = {
  quotaExceeded: {
    sentence:
      "YouTube's daily upload allowance for Pelmor is used up. It resets at midnight Pacific time; retry then. (Pelmor has asked YouTube for a larger allowance.)",
    help: "quota",
  },
  uploadLimitExceeded: {
    sentence: "Your channel has reached YouTube's upload limit for today. Retry tomorrow.",
    help: "upload-limit",
  },
  youtubeSignupRequired: { sentence: NO_CHANNEL, help: "no-channel" },
  invalidTitle: { sentence: "YouTube refused the title. Change it and publish again.", help: "file-refused" },
  invalidDescription: {
    sentence: "YouTube refused the description. Change it and publish again.",
    help: "file-refused",
  },
  invalidTags: { sentence: "YouTube refused the tags. Change them and publish again.", help: "file-refused" },
  invalidPublishAt: {
    sentence: "YouTube refused the time to go public. Pick another time and publish again.",
    help: "file-refused",
  },
  playlistNotFound: { sentence: "That playlist is no longer on your channel. Pick another one." },
  videoNotFound: { sentence: "YouTube no longer has this video." },
  authError: { help: "reconnect" },
}

/** The sentence in an error's body, without markup. */
export function apiMessage(body: string): string | undefined {
  const { message } = errorIn(body)
  return typeof message === "string" && message ? message.replace(/<[^>]*>/g, "") : undefined
}

export function failure(status: number, body: string): YouTubeError {
  const { errors } = errorIn(body)
  const first = Array.isArray(errors) && isRecord(errors[0]) ? errors[0].reason : undefined
  const reason = typeof first === "string" ? first : undefined
  const known = reason && Object.hasOwn(REASONS, reason) ? REASONS[reason]! : {}
  const refused = reason === "forbidden" ? "YouTube refused this request." : `YouTube answered ${status}.`
  return new YouTubeError(known.sentence ?? apiMessage(body) ?? refused, {
    status,
    reason,
    fatal: status === 401 || status === 403,
    help: known.help ?? (status === 401 ? "reconnect" : undefined),
  })
}

function errorIn(body: string): Record<string, unknown> {
  try {
    const parsed: unknown = JSON.parse(body)
    return isRecord(parsed) && isRecord(parsed.error) ? parsed.error : {}
  } catch {
    return {}
  }
}

/** A failure's sentence as a part of another one. */
export const bare = (error: unknown) => (error as Error).message.replace(/[.\s]+$/, "")
