import { Failure, invalidInput } from "../../../shared/failure"

// What the downloader's error text means, and what an agent should do about it.

export type Trouble = "signin" | "unavailable" | "limited" | "network" | "extraction"

const PHRASES: [Trouble, RegExp][] = [
  [
    "signin",
    /not a bot|confirm your age|age.restricted|inappropriate for some users|members.only|join this channel|login required|requires? (a )?login|sign.?in or account|use --cookies/i,
  ],
  [
    "unavailable",
    /(video|content) (is )?(unavailable|not available)|private video|is private|been removed|no longer available|not available in your country|geo.?restrict|unsupported url|http error 404|does not exist|does not have an? \w+ tab|terminated|premieres in|live event will begin/i,
  ],
  // It would only get worse with another try at once.
  ["limited", /http error 429|too many requests/i],
  [
    "network",
    /timed out|timeout|getaddrinfo|name resolution|nodename nor servname|name or service not known|no address associated|no route to host|network is unreachable|connection (refused|reset|aborted)|remote end closed|ssl|http error 5\d\d|unable to download webpage|\d more expected|expected \d+ bytes/i,
  ],
]

/** The last line that tells of an error, without the name of who noticed it. */
export function lastError(stderr: string): string | null {
  const line = stderr
    .split(/\r?\n/)
    .map((line) => line.trim())
    .findLast((line) => line.startsWith("ERROR:"))
  return (
    line
      ?.replace(/^ERROR:\s*/, "")
      .replace(/^\[[^\]]*\]\s*[^\s:]+:\s*/, "")
      .trim() ?? null
  )
}

/** A warning that mentions cookies says nothing where there is an error. */
export function classify(stderr: string): Trouble {
  const text = lastError(stderr) ?? stderr
  return PHRASES.find(([, phrases]) => phrases.test(text))?.[0] ?? "extraction"
}

export function troubleFailure(trouble: Trouble, reason: string, version: string): Failure {
  switch (trouble) {
    case "signin":
      return new Failure(
        "unsupported",
        `The site requires a signed-in account for this media (${reason}). media_download cannot sign in; choose another source, or tell the user.`,
      )
    case "unavailable":
      return new Failure(
        "not-found",
        `This media is unavailable (${reason}). Choose a different source; do not retry this URL.`,
        { hasNoTab: /does not have an? \w+ tab/i.test(reason) },
      )
    case "limited":
      return new Failure(
        "rate-limited",
        `The site is limiting requests (${reason}). Use another source meanwhile, and come back to it in some minutes.`,
      )
    case "network":
      return new Failure(
        "unsupported",
        `Could not reach the site (${reason}). Check the network connection, then retry once.`,
      )
    case "extraction":
      return new Failure(
        "unsupported",
        `yt-dlp ${version} is up to date and still cannot read this media (${reason}). The site may be blocking it: tell the user rather than retrying the same URL.`,
      )
  }
}

const YOUTUBE = "https://www.youtube.com"

/** The page of a creator, given by address, channel id or handle. */
export function creatorUrl(creator: string): string {
  const given = creator.trim()
  const [address, site, path = ""] = /^(https?:\/\/(?:(?:www|m)\.)?youtube\.com)(\/[^#]*)/i.exec(given) ?? []
  if (address) {
    // Behind a tab, or what the Share button adds, no other tab would be found.
    const channel = /^\/(?:@|(?:channel|c|user)\/)[^/?]+/.exec(path)?.[0]
    return `${site}${channel ?? path.replace(/(\/(videos|shorts|streams|featured))?\/?(\?si=[^&]*)?$/, "")}`
  }
  if (/^UC[\w-]{22}$/.test(given)) return `${YOUTUBE}/channel/${given}`
  const handle = given.replace(/^@/, "")
  if (/^[A-Za-z0-9_.-]{3,30}$/.test(handle)) return `${YOUTUBE}/@${handle}`
  throw invalidInput(
    `creator must be a youtube.com channel URL, a channel id (UC…), or a handle like @name (got ${JSON.stringify(creator)})`,
  )
}

export const watchUrl = (id: string) => `${YOUTUBE}/watch?v=${encodeURIComponent(id)}`
