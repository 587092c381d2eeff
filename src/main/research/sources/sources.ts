import pLimit from "p-limit"
import { untilAborted } from "../../processes/until-aborted"
import { Http, type HttpUses, researchCanceled } from "./http"
import { Reddit } from "./reddit"
import { type ListVideos, YouTubeResearch } from "./youtube"

/** Each listing is a process with a script runtime of its own, and agents call tools side by side. */
const LISTINGS_AT_ONCE = 2

/** The sites that research reads, once for all chats, so that their limits are counted once. */
export class ResearchSources {
  readonly http: Http
  readonly reddit: Reddit
  readonly youtube: YouTubeResearch

  constructor({ list, ...uses }: HttpUses & { list: ListVideos }) {
    const turn = pLimit(LISTINGS_AT_ONCE)
    this.http = new Http(uses)
    this.reddit = new Reddit(this.http)
    this.youtube = new YouTubeResearch({
      http: this.http,
      list: (target, limit, signal) => {
        const listing = turn(async () => {
          if (signal?.aborted) throw researchCanceled()
          return list(target, limit, signal)
        })
        return untilAborted(listing, signal, researchCanceled)
      },
    })
  }
}

/** Tells sites which program asks, and nothing of who uses it. */
export function researchUserAgent(version: string, site: string | undefined): string {
  return `Pelmor/${version} (${["desktop video editor", "topic research", ...(site ? [`+${site}`] : [])].join("; ")})`
}
