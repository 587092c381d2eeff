/*
 * Checks the research sources over real HTTP, against one local server that answers for the sites.
 * The server starts once for the whole run, while the sites' moods, the log of requests and the
 * `ResearchSources` are renewed before each test, so nothing learned about a refusal carries over.
 * A test sets a mood in `sites.day`, calls a source, then compares both the result and the paths
 * in `sites.asked`. Video listings don't pass through that server: tests that need them assign
 * `list` themselves.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { Failure } from "../../../shared/failure"
import { searchHackerNews } from "./hacker-news"
import { redditTime } from "./reddit"
import { ResearchSources } from "./sources"
import { listed, startTestSites } from "./test-sites"
import type { ListVideos } from "./youtube"

let sites: Awaited<ReturnType<typeof startTestSites>>
let sources: ResearchSources
let list: ListVideos

beforeAll(async () => {
  sites = await startTestSites()
})
afterAll(() => sites.close())
beforeEach(() => {
  // The server's handler holds these same two objects, so they are changed in place. A new object
  // or array here would leave the server reading the old moods and writing to the old log.
  Object.assign(sites.day, { reddit: "good", hackerNews: "good", suggestions: "good" })
  sites.asked.length = 0
  const { fetch } = sites
  // `list` is wrapped so that it is looked up at the moment of the call, which lets a test assign
  // it after the sources are built, and even swap it midway. The timeout of 2000 ms is what the
  // "within 2 seconds" messages below are made from, and what a slow day costs.
  sources = new ResearchSources({ userAgent: "Pelmor/1", timeoutMs: 2000, fetch, list: (...asked) => list(...asked) })
})

test("Reddit's posts come with their counts", async () => {
  const { results, note } = await sources.reddit.search({ query: "agents", subreddit: "r/ClaudeAI/", time: "week" })
  // "r/ClaudeAI/" must be reduced to the bare name, or the path would hold the prefix twice. The
  // limit of 15 is the default, as the call passes none.
  expect(sites.asked).toEqual(["/r/ClaudeAI/search.json?q=agents&sort=top&t=week&limit=15&restrict_sr=1&raw_json=1"])
  expect(note).toBeUndefined()
  expect(results).toEqual([
    {
      title: "An agent ran rm -rf on my repo",
      url: "https://www.reddit.com/r/ClaudeAI/comments/a1/title/",
      ...{ subreddit: "ClaudeAI", upvotes: 1520, comments: 341, date: "2026-11-05T00:00:00.000Z" },
      excerpt: "It ran rm -rf. Twice.",
    },
    expect.objectContaining({ upvotes: 210, link: "https://blog.example/hooks" }),
  ])
  // A link as people share it: the title part and the query must both be gone from the request
  // that follows.
  const url = `${results[0]!.url}?share=1`
  // An array in `toMatchObject` must match in length too, so this also proves that the trailing
  // "more" item of the thread isn't taken for a third comment.
  expect(await sources.reddit.comments({ url })).toMatchObject({
    post: { upvotes: 1520 },
    results: [{ author: "dev", upvotes: 90, text: "Use a sandbox. Always." }, { author: "ops" }],
  })
  expect(sites.asked[1]).toBe("/r/ClaudeAI/comments/a1.json?limit=15&sort=top&depth=1&raw_json=1")
})

test("a network that Reddit refuses gets its feeds, and the refused pages are asked no more", async () => {
  sites.day.reddit = "refused"
  const { results, note } = await sources.reddit.search({ query: "agents" })
  // The feed has an entry for the subreddit itself before the post, and the single expected result
  // shows that it is skipped. Votes are null rather than 0, because a feed doesn't tell them.
  expect(results).toMatchObject([
    { title: 'An agent "helped" & left', excerpt: "It ran rm -rf & more.", upvotes: null, subreddit: "ClaudeAI" },
  ])
  expect(note).toContain("no vote or comment counts")
  await sources.reddit.listing({ subreddit: "ClaudeAI", sort: "hot" })
  const url = "https://old.reddit.com/r/ClaudeAI/comments/a1"
  expect(await sources.reddit.comments({ url })).toMatchObject({
    post: { title: "The post" },
    results: [{ author: "dev", upvotes: null, text: "Use a sandbox." }],
  })
  // Only the first search tries the JSON page. Its refusal is remembered by this `sources`, so the
  // listing and the thread go straight to their feeds.
  expect(sites.asked.map((path) => path.split("?")[0])).toEqual([
    "/search.json",
    "/search.rss",
    "/r/ClaudeAI/hot.rss",
    "/r/ClaudeAI/comments/a1.rss",
  ])
})

test("a subreddit that is closed or isn't there says nothing of the others", async () => {
  const top = (subreddit: string) => sources.reddit.listing({ subreddit, sort: "top" })
  // This is a 403 as well, but with a JSON body that gives a reason, unlike the HTML page that a
  // refused network gets. Were the two confused, the search at the end would fall back to the feed
  // and its upvotes would be null, not 1520.
  await expect(top("private")).rejects.toMatchObject({ code: "blocked" })
  await expect(top("nobody")).rejects.toMatchObject({ code: "not-found" })
  expect((await sources.reddit.search({ query: "agents" })).results[0]?.upvotes).toBe(1520)
})

test("Hacker News is searched within the window", async () => {
  // Months count from zero in `Date.UTC`, so this is 10 November 2026.
  const now = Date.UTC(2026, 10, 10)
  const asked = { query: " agents ", days: 7, sort: "date" } as const
  expect(await searchHackerNews(sources.http, asked, { now })).toEqual({
    results: [
      {
        ...{ title: "Show HN: Undo for coding agents", url: "https://news.ycombinator.com/item?id=41" },
        ...{ link: "https://undo.example", points: 610, comments: 294, date: "2026-11-02T09:00:00Z" },
      },
    ],
  })
  // Seven days are 7 × 86,400 = 604,800 seconds, and `now` is in milliseconds. The window
  // therefore opens at 1,793,664,000, which is 3 November. The server ignores the filter and still
  // returns a story of 2 November, so it is this address that proves the window.
  const since = now / 1000 - 604_800
  expect(sites.asked).toEqual([
    `/api/v1/search_by_date?query=agents&tags=story&hitsPerPage=15&numericFilters=created_at_i%3E${since}`,
  ])
})

/**
 * These are functions because the table below is built before `beforeEach` has made any `sources`.
 */
const reddit = () => sources.reddit.search({ query: "agents" })
const hackerNews = () => searchHackerNews(sources.http, { query: "agents" })
const suggest = () => sources.youtube.suggest({ query: "agents" })

test.each([
  ["limited", reddit, "rate-limited", "Reddit is limiting requests (HTTP 429) for about 600 seconds. Use another"],
  ["closed", reddit, "blocked", "Reddit refused the request (HTTP 403)"],
  ["slow", reddit, "timeout", "Reddit did not answer within 2 seconds. Try once more later"],
  ["down", reddit, "failed", "Reddit is having trouble (HTTP 503)"],
  ["refused", hackerNews, "blocked", "Use another source for this."],
  ["slow", hackerNews, "timeout", "or use another source."],
  ["limited", suggest, "rate-limited", "make fewer, broader YouTube search suggestions calls"],
] as const)("on a %s day the agent hears what to do: %o", async (day, ask, code, sentence) => {
  // One mood for the three sites will do, since a row asks just one of them. "closed" is used for
  // Reddit because on a "refused" day its feeds would still answer and the search would succeed.
  Object.assign(sites.day, { reddit: day, hackerNews: day, suggestions: day })
  await expect(ask()).rejects.toMatchObject({ code, message: expect.stringContaining(sentence) })
})

test("an empty answer is none, and one in an unknown form doesn't pass for it", async () => {
  Object.assign(sites.day, { reddit: "empty", hackerNews: "empty", suggestions: "empty" })
  expect([await reddit(), await hackerNews()]).toEqual([{ results: [] }, { results: [] }])
  expect(await suggest()).toEqual({ query: "agents", suggestions: [] })
  Object.assign(sites.day, { reddit: "changed", hackerNews: "changed", suggestions: "changed" })
  const told = expect.stringContaining("Use another source")
  expect(await hackerNews()).toEqual({ results: [], note: told })
  expect(await suggest()).toMatchObject({ suggestions: [], note: told })
  // On a "changed" day the feeds keep their usual form, so Reddit still finds its one post there,
  // while the other two have nothing to fall back on.
  expect((await reddit()).results).toHaveLength(1)
})

test("a channel's uploads are measured against what is usual there", async () => {
  // The mark `hasNoTab` is what turns this failure into an empty tab. The failure without it, at
  // the end of the test, must reach the caller.
  const noTab = new Failure("not-found", "This channel does not have a shorts tab", { hasNoTab: true })
  list = async (target) => {
    if (target.endsWith("/shorts")) throw noTab
    expect(target).toBe("https://www.youtube.com/@builder/videos")
    return [
      listed("old", { views: 10_000, publishedAt: "2026-10-01T08:00:00.000Z" }),
      listed("mid", { views: 12_000, publishedAt: "2026-10-08T08:00:00.000Z" }),
      listed("new", { views: 50_000, publishedAt: "2026-10-15T08:00:00.000Z", duration: 90 }),
    ]
  }
  const found = await sources.youtube.channel({ channel: "@builder" })
  // The median of 10,000, 12,000 and 50,000 is 12,000, and 50,000 / 12,000 gives 4.2 after
  // rounding. "new" lasts 90 seconds yet counts as long, because for a channel the tab decides the
  // format, not the length.
  expect(found).toMatchObject({
    channel: { name: "Builder" },
    counts: { long: 3, shorts: 0 },
    medianViews: { long: 12_000, short: null },
    standouts: [{ title: "Video new", outlier: 4.2, format: "long", date: "2026-10-15" }],
  })
  expect(found.uploads.map(({ title }) => title)).toEqual(["Video new", "Video mid", "Video old"])
  list = () => Promise.reject(noTab)
  expect((await sources.youtube.channel({ channel: "builder" })).note).toContain("no public uploads yet")
  list = () => Promise.reject(new Failure("unsupported", "Could not reach the site"))
  await expect(sources.youtube.channel({ channel: "builder" })).rejects.toThrow("Could not reach the site")
})

test("two listings run at once, and a call that is given up leaves the queue", async () => {
  // Gets one function for each listing that has begun, so its length tells how many were started,
  // and calling one ends that listing.
  const ends: (() => void)[] = []
  list = () => new Promise((resolve) => ends.push(() => resolve([listed("a", { duration: 45 }), listed("b")])))
  const giveUp = new AbortController()
  const search = (query: string, signal?: AbortSignal) => sources.youtube.search({ query, limit: 5 }, signal)
  const running = [search("a"), search("b")]
  const givenUp = search("c", giveUp.signal)
  const waiting = search("d")
  await expect.poll(() => ends.length).toBe(2)
  giveUp.abort()
  // Settles while both running listings are still open: a caller who gives up doesn't wait for a
  // turn.
  await expect(givenUp).rejects.toMatchObject({ code: "canceled" })
  for (const end of ends) end()
  expect((await running[0])?.results).toMatchObject([{ format: "short" }, { format: "long" }])
  // Ending the first two frees their places. "c" reaches its turn with an aborted signal and
  // starts no listing, so the third one to begin is that of "d".
  await expect.poll(() => ends.length).toBe(3)
  ends[2]!()
  await waiting
})

test("the shortest span that covers the window is asked for", () => {
  // Reddit's spans are fixed, so the window is rounded up: 8 days need "month", and 45 need
  // "year". A month reaches to 31 days.
  expect([1, 5, 7, 8, 30, 31, 45].map(redditTime)).toEqual(["day", "week", "week", "month", "month", "month", "year"])
})
