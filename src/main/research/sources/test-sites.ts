/*
 * Runs one local HTTP server that plays three sites, and offers a `fetch` that leads requests for
 * them to it. That `fetch` moves the wanted host into the first part of the path; the server takes
 * it off again, logs the rest in `asked`, and lets `replyOf` pick an answer by the site's mood in
 * `day`. Tests share `day` and `asked` with the running server, so they must change them in place.
 * `listed` stands apart from the server and makes entries for a fake video listing.
 */
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import type { FlatEntry } from "../../stock/yt-dlp/listing"

// Reddit, Hacker News' search and YouTube's suggestions, standing in on this machine: they answer as the real ones do, and
// on a bad day as badly.

type Day =
  | "good"
  /** Asks for ten minutes without requests. */
  | "limited"
  /** A page for people in the place of data, as for networks that it doesn't trust. */
  | "refused"
  /** The same for everything, feeds too. */
  | "closed"
  | "empty"
  /** Never answers. */
  | "slow"
  /** Sends data in another form. */
  | "changed"
  | "down"

/**
 * Goes out as it is, so a reader that expects JSON or a feed finds neither.
 */
const PAGE = "<!doctype html><html><body>You've been blocked by network security.</body></html>"

/**
 * A post without `url` is a text post, whose address is its own thread.
 */
interface Post {
  id: string
  title: string
  subreddit: string
  score: number
  num_comments: number
  selftext: string
  url?: string
}

/**
 * The two posts cover both kinds: text without a link, and a link without text. The double blank
 * in the first text is there on purpose, as its excerpt is expected with a single one.
 */
const POSTS: Post[] = [
  {
    ...{ id: "a1", title: "An agent ran rm -rf on my repo", subreddit: "ClaudeAI", score: 1520, num_comments: 341 },
    selftext: "It ran rm -rf.  Twice.",
  },
  {
    ...{
      id: "b2",
      title: "Hooks that saved my week",
      subreddit: "ClaudeAI",
      score: 210,
      num_comments: 44,
      selftext: "",
    },
    url: "https://blog.example/hooks",
  },
]
/**
 * Seconds, not milliseconds: 2026-11-05T00:00:00Z, the same moment that the feed entries carry.
 */
const POSTED = 1_793_836_800

/**
 * `url` is taken out first because its absence has to show twice: "a1" gets `is_self: true` and
 * its own thread as the address, while "b2" keeps the blog's link and gets `is_self: false`.
 */
const child = ({ url, ...post }: Post) => {
  const permalink = `/r/${post.subreddit}/comments/${post.id}/title/`
  const own = `https://www.reddit.com${permalink}`
  return { kind: "t3", data: { ...post, permalink, is_self: !url, url: url ?? own, created_utc: POSTED } }
}
const comment = (author: string, body: string) => ({
  kind: "t1",
  data: { author, body, score: 90, created_utc: POSTED },
})
const listing = (...children: object[]) => ({ kind: "Listing", data: { children } })

/**
 * The ampersand must go first. Otherwise the "&" of a fresh "&lt;" would be escaped again.
 */
const escaped = (html: string) => html.replace(/&/g, "&amp;").replace(/</g, "&lt;").replace(/>/g, "&gt;")
/**
 * The content is HTML inside XML, so it is escaped once more here: an "&amp;" in the HTML leaves
 * as "&amp;amp;", and a reader has to undo both layers. The start of the id tells the kind: "t3_"
 * for a post, "t1_" for a comment, "t5_" for a subreddit.
 */
const entry = (id: string, title: string, author: string, html: string) =>
  `<entry><author><name>/u/${author}</name></author><category term="ClaudeAI" label="r/ClaudeAI"/><content type="html">${escaped(html)}</content><id>${id}</id><link href="https://www.reddit.com/r/ClaudeAI/comments/a1/?a=1&amp;b=2" /><updated>2026-11-05T00:00:00+00:00</updated><title>${escaped(title)}</title></entry>`
const feed = (...entries: string[]) =>
  `<?xml version="1.0"?><feed xmlns="http://www.w3.org/2005/Atom">${entries.join("")}</feed>`

/**
 * The second story has no title at all, and the search is expected to leave it out.
 */
const STORIES = [
  {
    ...{ objectID: "41", title: "Show HN: Undo for coding agents", url: "https://undo.example", points: 610 },
    ...{ num_comments: 294, created_at: "2026-11-02T09:00:00Z" },
  },
  { objectID: "42", title: null, story_title: null, points: 3, num_comments: 0, created_at: "2026-11-03T09:00:00Z" },
]

type Reply = [status: number, body: unknown, headers?: Record<string, string>]

export async function startTestSites() {
  const day = { reddit: "good" as Day, hackerNews: "good" as Day, suggestions: "good" as Day }
  /** What the sites were asked, without their hosts. */
  const asked: string[] = []

  const server = createServer((request, response) => {
    const [, host = "", path = ""] = /^\/([^/]+)(.*)$/.exec(request.url ?? "") ?? []
    const url = new URL(path, "http://site")
    // Logged before a reply is chosen, so a request that gets no answer is in the log too.
    asked.push(path)
    const site = host.includes("reddit") ? "reddit" : host.includes("algolia") ? "hackerNews" : "suggestions"
    const reply = replyOf(site, url)
    // The response is left open, so the request hangs until the client gives up or `close` cuts
    // the connection.
    if (!reply) return
    const [status, body, headers] = reply
    const text = typeof body === "string" ? body : JSON.stringify(body)
    response.writeHead(status, { "content-type": "text/plain", ...headers }).end(text)
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens. Hence
  // the wait before the address is read.
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready))
  const here = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  // The order of the checks matters: moods that spoil a whole site come first, then what depends
  // on the path. A private subreddit on a "limited" day therefore answers 429, not 403.
  function replyOf(site: keyof typeof day, url: URL): Reply | undefined {
    const today = day[site]
    const isFeed = url.pathname.endsWith(".rss")
    if (today === "slow") return undefined
    if (today === "limited") return [429, PAGE, { "retry-after": "600" }]
    if (today === "closed" || (today === "refused" && !isFeed)) return [403, PAGE]
    if (today === "down") return [503, PAGE]
    if (today === "changed" && !isFeed) return [200, { version: 2, items: [{ name: "New" }] }]
    const isEmpty = today === "empty"
    if (site === "hackerNews") return [200, { hits: isEmpty ? [] : STORIES }]
    if (site === "suggestions") {
      const typed = url.searchParams.get("q")
      // The suggestions are the second item of an array, after the typed words. An empty day keeps
      // this form, which sets it apart from a changed one.
      return [200, [typed, isEmpty ? [] : [`${typed} tutorial`, `${typed} vs cursor`], [], {}]]
    }
    if (url.pathname.startsWith("/r/private")) {
      return [403, isFeed ? PAGE : { message: "Forbidden", error: 403, reason: "private" }]
    }
    // A subreddit that doesn't exist is answered with a redirect to a search for its name, not
    // with a 404.
    if (url.pathname.startsWith("/r/nobody")) return [302, "", { location: "/subreddits/search.json?q=nobody" }]
    if (url.pathname.includes("/comments/")) {
      const said = [comment("dev", "Use a sandbox. Always."), comment("ops", "Backups!")]
      // A thread is two listings, the post and then its comments. The "more" item at the end has
      // neither author nor text and must not be read as a comment.
      if (!isFeed) return [200, [listing(child(POSTS[0]!)), listing(...said, { kind: "more", data: { count: 9 } })]]
      return [
        200,
        feed(entry("t3_a1", "The post", "op", "x"), entry("t1_c", "a reply", "dev", "<p>Use a sandbox.</p>")),
      ]
    }
    if (!isFeed) return [200, listing(...(isEmpty ? [] : POSTS.map(child)))]
    const body =
      "<!-- SC_OFF --><div><p>It ran rm -rf &amp; more.</p></div> submitted by <a>/u/op</a> to <a>r/ClaudeAI</a> <a>[link]</a>"
    // The subreddit's own entry comes before the post, so a reader can't simply take the first
    // one.
    const posts = [entry("t5_x", "ClaudeAI", "", ""), entry("t3_a1", 'An agent "helped" & left', "op", body)]
    return [200, feed(...(isEmpty ? [] : posts))]
  }

  return {
    day,
    asked,
    /** In the place of the platform's own: what is meant for those sites comes here. */
    fetch: (address: string | URL | Request, init?: RequestInit) => {
      const { host, pathname, search } = new URL(address instanceof Request ? address.url : address)
      return fetch(`${here}/${host}${pathname}${search}`, init)
    },
    close() {
      // Hanging requests of a slow day would keep the server from closing, so their connections
      // are cut first.
      server.closeAllConnections()
      server.close()
    },
  }
}

/**
 * Without changes this is a long video of 600 seconds with 1000 views. `more` is spread last, so
 * its fields win.
 */
export const listed = (id: string, more: Partial<FlatEntry> = {}): FlatEntry => ({
  ...{ id, title: `Video ${id}`, channel: "Builder", channelId: "UCbuilderbuilderbuilderbb", duration: 600 },
  ...{ url: `https://www.youtube.com/watch?v=${id}`, publishedAt: "2026-10-01T00:00:00.000Z", views: 1000 },
  ...more,
})
