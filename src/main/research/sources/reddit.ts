/*
 * Reads Reddit's search, subreddit listings and threads through the shared Http, first as JSON
 * and, where that is refused or can't be parsed, as an Atom feed. search and listing build a path
 * and fields for #posts; comments handles a thread itself. Both ways ask #listed first and turn to
 * #feed when it gives nothing usable. The results have the same shape either way, but those from a
 * feed have null counts and carry a note. #hasFeedsOnly lives as long as the Reddit object, so
 * callers have to share one for it to spare them requests.
 */
import { Failure, invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { clamp } from "../../../shared/numbers"
import { type Answer, type Http, httpFailure } from "./http"
import { clip, type FeedEntry, parseFeed, plainText } from "./reddit-feed"

// Reddit's public pages, read without a sign-in. Its listings count votes and comments, but some networks are refused
// them; there its feeds still answer, without counts.

const REDDIT = "https://www.reddit.com"
const SITE = "Reddit"

export const REDDIT_TIMES = ["hour", "day", "week", "month", "year", "all"] as const
export type RedditTime = (typeof REDDIT_TIMES)[number]

export interface RedditPost {
  title: string
  /** The thread. */
  url: string
  subreddit: string | null
  upvotes: number | null
  comments: number | null
  date: string | null
  excerpt: string
  /** What it links to, outside Reddit. */
  link?: string
}

interface RedditComment {
  author: string | null
  upvotes: number | null
  text: string
  date: string | null
}

interface Found<Result> {
  results: Result[]
  /** Says that the counts are missing, and what to go by instead. */
  note?: string
}

const NO_COUNTS =
  "Reddit served its public feed here, which has no vote or comment counts. Judge by recency and how many posts ask the same thing, or read a thread's comments."

const TITLE_CHARS = 300
const EXCERPT_CHARS = 280
const COMMENT_CHARS = 400
const DEFAULT_LIMIT = 15
const MAX_LIMIT = 50
const MAX_COMMENTS = 25

/** The shortest span that Reddit offers and that holds so many days. */
export function redditTime(days: number): RedditTime {
  // So 1 day gives "day", 2 give "week", 8 give "month" and 32 give "year".
  if (days <= 1) return "day"
  if (days <= 7) return "week"
  return days <= 31 ? "month" : "year"
}

export class Reddit {
  /** Reddit refuses its listings to this network, so they aren't asked for any more. */
  #hasFeedsOnly = false

  constructor(private readonly http: Http) {}

  async search(
    asked: { query: string; subreddit?: string; time?: RedditTime; limit?: number },
    signal?: AbortSignal,
  ): Promise<Found<RedditPost>> {
    const query = asked.query.trim()
    if (!query) throw invalidInput("Pass query: the words to search Reddit for.")
    const place = asked.subreddit ? `/r/${cleanSubreddit(asked.subreddit)}` : ""
    const fields = { q: query, sort: "top", t: asked.time ?? "month", limit: limitOf(asked.limit) }
    // Reddit searches the whole site even from a subreddit's path unless restrict_sr is set.
    return this.#posts(`${place}/search`, { ...fields, ...(place && { restrict_sr: "1" }) }, signal)
  }

  async listing(
    asked: { subreddit: string; sort: "top" | "hot"; time?: RedditTime; limit?: number },
    signal?: AbortSignal,
  ): Promise<Found<RedditPost>> {
    const path = `/r/${cleanSubreddit(asked.subreddit)}/${asked.sort}`
    // The time span matters only for top lists. For "hot" this is false, and spreading false adds
    // no field.
    const time = asked.sort === "top" && { t: asked.time ?? "week" }
    return this.#posts(path, { limit: limitOf(asked.limit), ...time }, signal)
  }

  async comments(
    asked: { url: string; limit?: number },
    signal?: AbortSignal,
  ): Promise<Found<RedditComment> & { post?: RedditPost }> {
    const path = threadPath(asked.url)
    // Threads are held tighter than lists: 40 passes limitOf but comes down to 25 here.
    const limit = Math.min(limitOf(asked.limit), MAX_COMMENTS)
    const listed = await this.#listed(path, { limit, sort: "top", depth: "1" }, signal)
    // A thread's JSON is a pair of listings, the post and then its comments. For any other shape,
    // or when #listed gave undefined, at least one of the two names stays undefined and the feed
    // below takes over.
    const [thread, replies] = Array.isArray(listed) ? listed.map(childrenOf) : []
    if (thread && replies) {
      const post = thread[0] && postOf(thread[0].data)
      // Keeps comments, which Reddit marks t1, and drops the "more" stubs that stand for comments
      // it didn't send.
      const results = replies.filter(({ kind }) => kind === "t1").map(({ data }) => commentOf(data))
      return { ...(post && { post }), results: results.slice(0, limit) }
    }
    const [first, ...others] = await this.#feed(path, { limit, sort: "top" }, signal)
    // A t3_ id marks a post, so this tells whether the feed begins with the thread's own post or
    // already with a comment.
    const post = first?.id.startsWith("t3_") ? postOfEntry(first) : undefined
    // A first entry that isn't the post counts as a comment and goes back to the front. For an
    // empty feed, others is empty as well.
    const entries = post || !first ? others : [first, ...others]
    const results = entries.slice(0, limit).map(({ author, content, date }) => ({
      ...{ author, upvotes: null, text: clip(plainText(content), COMMENT_CHARS), date },
    }))
    return { ...(post && { post }), results, note: NO_COUNTS }
  }

  async #posts(path: string, fields: Fields, signal?: AbortSignal): Promise<Found<RedditPost>> {
    const listed = childrenOf(await this.#listed(path, fields, signal))
    // A listing without entries is still an answer, because an empty array is truthy; only
    // undefined leads on to the feed.
    if (listed) return { results: listed.filter(({ kind }) => kind === "t3").map(({ data }) => postOf(data)) }
    // Entries with an empty id are kept below: parseFeed leaves missing parts empty, so nothing
    // says that they aren't posts.
    const entries = await this.#feed(path, fields, signal)
    // A search finds subreddits too.
    const posts = entries.filter(({ id }) => !id || id.startsWith("t3_"))
    return { results: posts.map(postOfEntry), note: NO_COUNTS }
  }

  /** What a listing holds; nothing where the feed has to serve. */
  async #listed(path: string, fields: Fields, signal?: AbortSignal): Promise<unknown> {
    if (this.#hasFeedsOnly) return undefined
    // With raw_json Reddit leaves &, < and > unescaped in its texts, which matters because the
    // JSON route decodes no entities.
    const answer = await this.#get(`${path}.json`, { ...fields, raw_json: "1" }, signal)
    const { status, text } = answer
    const isRefused = status === 401 || status === 403 || (status >= 300 && status < 400)
    // Refusals go on to the feed, while a 404 or 500 throws here. A 429 doesn't get this far,
    // since Http waits for it or throws by itself.
    if (!isRefused && !isSuccess(answer)) throw httpFailure(SITE, status)
    const body = parsed(text)
    // A closed subreddit says why. Anything else in place of data is meant for the whole network.
    const isOneResource = isRefused && isRecord(body) && typeof body.reason === "string"
    // Two things turn the JSON off for good: a refusal without a reason, and a body that isn't
    // JSON, even with status 200. A 403 that gives a reason sends only this call to the feed, and
    // the next one tries JSON again.
    if ((isRefused && !isOneResource) || body === undefined) this.#hasFeedsOnly = true
    return isRefused ? undefined : body
  }

  async #feed(path: string, fields: Fields, signal?: AbortSignal): Promise<FeedEntry[]> {
    const answer = await this.#get(`${path}.rss`, fields, signal)
    if (!isSuccess(answer)) throw httpFailure(SITE, answer.status)
    // A success may still be a web page. parseFeed would find no entries in one, and that would
    // look like a search without results.
    if (answer.text.includes("<feed")) return parseFeed(answer.text)
    throw new Failure("failed", "Reddit sent a page instead of results. Use another source for this.")
  }

  async #get(path: string, fields: Fields, signal?: AbortSignal): Promise<Answer> {
    const query = new URLSearchParams(Object.entries(fields).map(([name, value]) => [name, String(value)]))
    // Http doesn't follow redirects, which is why the location header can be looked at here.
    const answer = await this.http.get(`${REDDIT}${path}?${query}`, SITE, signal)
    // For a subreddit that isn't there it leads to a search for one, which is no refusal.
    if (answer.headers.get("location")?.includes("/subreddits/search")) throw httpFailure(SITE, 404)
    return answer
  }
}

type Fields = Record<string, string | number>

function cleanSubreddit(given: string): string {
  // Turns "r/youtubers" or "/r/youtubers/" into "youtubers". Only word characters pass the test
  // below, so a name can't add anything to the path or query it is put into.
  const name = given
    .trim()
    .replace(/^\/?r\//i, "")
    .replace(/\/+$/, "")
  if (/^\w{2,21}$/.test(name)) return name
  throw invalidInput(`"${given}" is not a subreddit name. Pass one like "youtubers" or "r/youtubers".`)
}

/** A thread's address without its title and what else stands behind it. */
function threadPath(url: string): string {
  if (!URL.canParse(url)) throw invalidInput("Pass url: a Reddit thread's link, from a search or listing result.")
  const { hostname, pathname } = new URL(url)
  // The match stops after the thread's id: /r/name/comments/abc1/some_title/ gives
  // /r/name/comments/abc1, ready for .json or .rss to be added.
  const [path] = /^\/r\/\w+\/comments\/[a-z\d]+/i.exec(pathname) ?? []
  // The start or dot before the name is needed, or any host that merely ends in the same letters
  // would pass.
  if (path && /(^|\.)reddit\.com$/i.test(hostname)) return path
  throw invalidInput("url must be a Reddit thread (…/r/<subreddit>/comments/<id>/…).")
}

const isOnReddit = (url: string) => /^https?:\/\/((www|old)\.)?reddit\.com(\/|$)/i.test(url)
const isSuccess = ({ status }: Answer) => status >= 200 && status < 300
/**
 * A missing limit, 0 or NaN gives 15; 0.4 rounds to 0 and is raised to 1, and 200 is cut to 50.
 */
const limitOf = (given?: number) => clamp(Math.round(given || DEFAULT_LIMIT), 1, MAX_LIMIT)

const textOf = (value: unknown) => (typeof value === "string" ? value : "")
const numberOf = (value: unknown) => (typeof value === "number" && Number.isFinite(value) ? value : null)
/**
 * Reddit counts in seconds and Date in milliseconds, hence the factor of 1000.
 */
const dateOf = (seconds: unknown) =>
  typeof seconds === "number" && seconds > 0 ? new Date(seconds * 1000).toISOString() : null

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // Valid JSON never parses to undefined, so #listed can take it as the sign of a body that
    // isn't JSON.
    return undefined
  }
}

interface Child {
  kind: unknown
  data: Record<string, unknown>
}

/** The entries of a listing, or nothing for what is none. */
function childrenOf(listing: unknown): Child[] | undefined {
  const children = isRecord(listing) && isRecord(listing.data) && listing.data.children
  if (!Array.isArray(children)) return undefined
  // Callers read data without further checks, so entries that lack it have to go here.
  return children.filter((child): child is Child => isRecord(child) && isRecord(child.data))
}

function postOf(data: Record<string, unknown>): RedditPost {
  const { title, permalink, url, is_self, subreddit, selftext } = data
  // A text post's url leads back to its own thread, so is_self rules it out, as isOnReddit does
  // for links to other threads.
  const link = typeof url === "string" && !is_self && !isOnReddit(url) ? url : undefined
  return {
    title: clip(textOf(title), TITLE_CHARS),
    url: typeof permalink === "string" ? REDDIT + permalink : textOf(url),
    subreddit: textOf(subreddit) || null,
    upvotes: numberOf(data.score) ?? numberOf(data.ups),
    comments: numberOf(data.num_comments),
    date: dateOf(data.created_utc),
    excerpt: clip(textOf(selftext), EXCERPT_CHARS),
    ...(link && { link }),
  }
}

const commentOf = ({ author, score, body, created_utc }: Record<string, unknown>): RedditComment => ({
  author: textOf(author) || null,
  upvotes: numberOf(score),
  text: clip(textOf(body), COMMENT_CHARS),
  date: dateOf(created_utc),
})

/**
 * The content is escaped markup, so plainText has to run before clip; cut first, a tag or an
 * entity could be split and stay in the excerpt.
 */
const postOfEntry = ({ title, link, subreddit, date, content }: FeedEntry): RedditPost => ({
  title: clip(title, TITLE_CHARS),
  ...{ url: link, subreddit, upvotes: null, comments: null, date },
  excerpt: clip(plainText(content), EXCERPT_CHARS),
})
