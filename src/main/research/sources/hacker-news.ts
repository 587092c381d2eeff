/*
 * Searches Hacker News stories through Algolia's public API and maps each hit to an HnStory.
 * searchHackerNews checks and bounds the question, asks through the shared Http and passes the
 * hits to storyOf, which drops those it can't read. An answer of unknown shape is no error here:
 * it gives an empty list with a note.
 */
import { invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { clamp } from "../../../shared/numbers"
import type { Http } from "./http"

const SEARCH = "https://hn.algolia.com"
const DISCUSSION = "https://news.ycombinator.com/item?id="
const SITE = "Hacker News"

const DEFAULT_LIMIT = 15
const MAX_LIMIT = 50
const DAY_S = 86_400

export interface HnStory {
  title: string
  /** The discussion. */
  url: string
  /** What it is about. */
  link?: string
  /**
   * Null where the answer held no number, which is not the same as a count of 0.
   */
  points: number | null
  comments: number | null
  date: string | null
}

interface HnSearch {
  query: string
  days?: number
  sort?: "relevance" | "date"
  limit?: number
}

export async function searchHackerNews(
  http: Http,
  asked: HnSearch,
  { signal, now = Date.now() }: { signal?: AbortSignal; now?: number } = {},
): Promise<{ results: HnStory[]; note?: string }> {
  const query = asked.query.trim()
  if (!query) throw invalidInput("Pass query: the words to search Hacker News for.")
  // A limit of 0 or NaN gives 15 like a missing one; 0.2 rounds to 0 and is raised to 1, and 80 is
  // cut to 50.
  const limit = clamp(Math.round(asked.limit || DEFAULT_LIMIT), 1, MAX_LIMIT)
  // The filter counts in seconds. With now at 1,000,000,000 ms and 2 days, it is 1,000,000 -
  // 172,800 = 827,200. Without days, or with 0, no filter is sent.
  const since = asked.days && `created_at_i>${Math.floor(now / 1000 - asked.days * DAY_S)}`
  const fields = new URLSearchParams({
    query,
    tags: "story",
    hitsPerPage: String(limit),
    ...(since && { numericFilters: since }),
  })
  const path = asked.sort === "date" ? "search_by_date" : "search"
  const answer = await http.json(`${SEARCH}/api/v1/${path}?${fields}`, SITE, signal)
  const hits = isRecord(answer) ? answer.hits : undefined
  if (!Array.isArray(hits)) return { results: [], note: unknownForm(SITE) }
  return { results: hits.flatMap(storyOf).slice(0, limit) }
}

/** No results would read as no interest. */
export const unknownForm = (site: string) =>
  `${site} answered in a form that Pelmor doesn't know, so this says nothing about the subject. Use another source.`

function storyOf(hit: unknown): HnStory[] {
  // An empty list makes flatMap leave the hit out.
  if (!isRecord(hit)) return []
  const { url, points, num_comments, created_at } = hit
  const title = hit.title || hit.story_title
  if (typeof title !== "string") return []
  return [
    {
      title,
      url: DISCUSSION + hit.objectID,
      ...(typeof url === "string" && url && { link: url }),
      points: typeof points === "number" ? points : null,
      comments: typeof num_comments === "number" ? num_comments : null,
      date: typeof created_at === "string" ? created_at : null,
    },
  ]
}
