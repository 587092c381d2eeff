/*
 * Builds the four tools of a research chat: three that read outside sources and one that hands
 * topics in. Each source tool first asks the chat's research scope whether its source is switched
 * on, and fails as `unsupported` before it checks its own arguments or reaches the source. Reddit
 * and Hacker News also take their time window from that scope. YouTube calls alone run under a
 * time bound, laid over the caller's signal. Submitting skips the source check and goes straight
 * to `research` with the chat's id.
 */
import { z } from "zod"
import { Failure, invalidInput } from "../../shared/failure"
import type { SourceSwitch } from "../../shared/research/method"
import { type Tool, tool } from "../calls/tool"
import { timeLimit } from "../processes/time-limit"
import type { Research } from "./research"
import { searchHackerNews } from "./sources/hacker-news"
import { REDDIT_TIMES, redditTime } from "./sources/reddit"
import type { ResearchSources } from "./sources/sources"
import { SUBMISSION } from "./submission"

/**
 * In milliseconds. `within` divides it by 1000 for its message, which then says 90 seconds.
 */
const YOUTUBE_MS = 90_000

/**
 * A switch that `methodFor` is called with needs its entry here: Partial lets a missing one
 * compile, and the refusal would then begin with "undefined".
 */
const NAMES: Partial<Record<SourceSwitch, string>> = { youtube: "YouTube", reddit: "Reddit", hn: "Hacker News" }

/**
 * `usual` is only told to the agent. The schema sets no default, so an omitted limit reaches the
 * source as undefined, and the number given here has to agree with what the source makes of that.
 * Zero, fractions and anything above `most` fail the schema.
 */
const limitField = (most: number, usual: number) =>
  z.number().int().min(1).max(most).optional().describe(`How many results, at most ${most}. Defaults to ${usual}.`)

interface Uses {
  research: Research
  researchSources: ResearchSources
}

/** What the agent of a research chat has besides all other tools: three sources, and the way to hand topics in. */
export const researchTools = ({ research, researchSources: sources }: Uses): Tool[] => {
  /** How the chat's workspace wants research done, or why this source may not be read for it. */
  const methodFor = async (source: SourceSwitch, chat: string | undefined) => {
    // Looked up on each call, not once when the tools are built, because the chat is known only
    // then.
    const { method } = await research.scope(chat)
    if (method.sources[source]) return method
    throw new Failure(
      "unsupported",
      `${NAMES[source]} is switched off in this workspace's research.md. Use the sources it leaves on, or ask the user to switch it on.`,
    )
  }

  return [
    tool({
      name: "youtube",
      title: "YouTube research",
      description:
        "Read public YouTube with no sign-in. action search: videos for keywords, each { title, url, channel, channelUrl, views, date, duration, format }. action channel: a channel's recent long videos and Shorts, each with outlier, its views over the channel's median for that format (2 or more is a standout); also medianViews and the standouts. action suggest: the phrases people type into YouTube's search after query, best first. Each call takes 10 to 30 seconds.",
      input: {
        action: z.enum(["search", "channel", "suggest"]).optional().describe("Defaults to search."),
        query: z.string().optional().describe("For search and suggest: the words."),
        channel: z
          .string()
          .optional()
          .describe('For channel: an @handle, a channel id beginning "UC", or a YouTube channel URL.'),
        limit: limitField(60, 12),
      },
      readOnly: true,
      async run({ action, query = "", channel, limit }, { signal, chatId }) {
        await methodFor("youtube", chatId)
        // Which field is needed depends on the action, so the schema leaves them all optional and
        // this checks the pairing. An empty string is refused too. The `channel!` below relies on
        // it.
        if (action === "channel" && !channel) {
          throw invalidInput("Pass channel: an @handle, a channel id (UC…) or a YouTube channel URL.")
        }
        // The calls must get `bounded`, not `signal`, or the time limit would have no way to stop
        // them. The scope lookup above lies outside the bound.
        return within(YOUTUBE_MS, signal, async (bounded) => {
          if (action === "channel") return sources.youtube.channel({ channel: channel!, limit }, bounded)
          if (action === "suggest") return sources.youtube.suggest({ query }, bounded)
          return sources.youtube.search({ query, limit }, bounded)
        })
      },
    }),
    tool({
      name: "reddit",
      title: "Reddit research",
      description:
        "Read public Reddit with no sign-in. action search: posts for query, across Reddit or in subreddit. action top or hot: a subreddit's posts. action comments: a thread's top comments, by its url. Posts are { title, url, subreddit, upvotes, comments, date, excerpt }. time defaults to research.md's window. Reddit limits requests hard: make few, broad calls, and when it says it is limiting, use other sources. Counts are null when Reddit serves its feed instead; the result's note says so.",
      input: {
        action: z.enum(["search", "top", "hot", "comments"]).optional().describe("Defaults to search."),
        query: z.string().optional().describe("For search: the words."),
        subreddit: z.string().optional().describe('A subreddit, such as "youtubers". Needed for top and hot.'),
        time: z.enum(REDDIT_TIMES).optional().describe("For search and top: how far back."),
        url: z.string().optional().describe("For comments: the thread's link."),
        limit: limitField(50, 15),
      },
      readOnly: true,
      async run({ action, query = "", subreddit, time: given, url, limit }, { signal, chatId }) {
        const { windowDays } = await methodFor("reddit", chatId)
        // The agent's own choice wins. Only without one is the workspace's window in days turned
        // into one of Reddit's spans.
        const time = given ?? redditTime(windowDays)
        if (action === "comments") {
          if (!url) throw invalidInput("Pass url: the thread's link from a search or listing result.")
          return sources.reddit.comments({ url, limit }, signal)
        }
        if (action === "top" || action === "hot") {
          // A listing needs its subreddit, while a search may go without one and then covers all
          // of Reddit.
          if (!subreddit) throw invalidInput(`Pass subreddit for action "${action}", such as "youtubers".`)
          return sources.reddit.listing({ subreddit, sort: action, time, limit }, signal)
        }
        return sources.reddit.search({ query, subreddit, time, limit }, signal)
      },
    }),
    tool({
      name: "hacker_news",
      title: "Hacker News research",
      description:
        "Search Hacker News stories within research.md's window, each { title, url (the discussion), link, points, comments, date }.",
      input: {
        query: z.string().min(1).describe("The words to search for."),
        sort: z.enum(["relevance", "date"]).optional().describe("Defaults to relevance."),
        limit: limitField(50, 15),
      },
      readOnly: true,
      async run({ query, sort, limit }, { signal, chatId }) {
        // The tool has no input for the time span, so the agent can't widen the workspace's
        // window.
        const { windowDays: days } = await methodFor("hn", chatId)
        return searchHackerNews(sources.http, { query, sort, limit, days }, { signal })
      },
    }),
    tool({
      name: "research_submit",
      title: "Submit research",
      description:
        "Hand in topics: summary, optional identityNote, and topics, best first. They show on the Research page at once; nothing else puts them there. Each call is a new set. A submission that breaks the schema is refused with each problem named: fix them and submit again with every topic. Topics that repeat a project or a dismissed topic are dropped and named.",
      input: SUBMISSION.shape,
      checksItself: true,
      // The call's signal is not passed on, so giving up the call does not by itself stop a
      // submission.
      run: (submission, { chatId }) => research.submit(chatId, submission),
    }),
  ]
}

/** Ends the work after some time, and tells that from an agent that gave it up. */
async function within<T>(ms: number, signal: AbortSignal, work: (bounded: AbortSignal) => Promise<T>): Promise<T> {
  // Kept apart from the joined signal, so that the catch can tell which of the two ended the work.
  const limit = timeLimit(ms)
  try {
    // The await matters: a bare return of the promise would let its rejection get past this catch.
    return await work(AbortSignal.any([signal, limit]))
  } catch (error) {
    // An error before the limit passes unchanged, and so does any error once the caller has
    // aborted, even if the time is up as well. A failure after 10 seconds is rethrown as it is;
    // one after 90 seconds with the caller still waiting becomes a timeout.
    if (!limit.aborted || signal.aborted) throw error
    const late = `YouTube did not answer within ${ms / 1000} seconds.`
    throw new Failure("timeout", `${late} Try a narrower query once, or use another source.`)
  }
}
