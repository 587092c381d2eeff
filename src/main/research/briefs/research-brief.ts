import { type Method, SOURCE_SWITCHES, type SourceSwitch } from "../../../shared/research/method"
import type { EarlierTopics } from "../runs/earlier-topics"
import { accountLines, fenced, list, mentioned, SETUP_SKILL } from "./brief-text"
import { identityIsEmpty, projectLine, type WorkspaceFacts } from "./workspace-facts"

// What an agent is told that looks for a creator's next topics: whom it works for, what is taken, where to look, and what
// to hand in.

export interface ResearchFacts extends Omit<WorkspaceFacts, "id" | "dir"> {
  earlier: EarlierTopics
  /** The text of `research.md`, and what was read from it. */
  methodText: string
  method: Method
  /** A line for each thing that the workspace's texts mention. */
  mentions: string[]
  /** Today, as YYYY-MM-DD. */
  date: string
}

const MAX_EARLIER = 40
const MAX_LIKED = 30

const SOURCE_NAMES: Record<SourceSwitch, string> = {
  youtube: "YouTube",
  reddit: "Reddit",
  hn: "Hacker News",
  x: "X",
  web: "web search",
}

export function researchBrief(facts: ResearchFacts): string {
  return [
    `Research video topics for this creator, here in the chat: the user watches your searches and can answer you. Say in a few words what you are about to look at as you go. You may change workspace.md and research.md only when the user agrees. Today is ${facts.date}.`,
    creator(facts),
    method(facts),
    taken(facts),
    tools(facts),
    steps(facts),
    TOPIC,
    VOICE,
    LATER,
  ].join("\n\n")
}

function creator({ name, identity, accounts }: ResearchFacts): string {
  const channelsFirst = accounts.toSorted((a, b) => Number(b.platform === "youtube") - Number(a.platform === "youtube"))
  return `## The creator

Workspace: ${name}
Linked accounts:
${accountLines(channelsFirst)}

${fenced("workspace.md", identity)}`
}

function method({ methodText, method, mentions }: ResearchFacts): string {
  const { windowDays, topicCount, formats, subreddits, competitors, keywords } = method
  const read = [
    `a window of the last ${windowDays} days`,
    `${topicCount} topics`,
    ...(formats ? [`formats "${formats}"`] : []),
    subreddits.length > 0
      ? `subreddits ${subreddits.map((name) => `r/${name}`).join(", ")}`
      : "subreddits of your choosing from the niche",
    ...(competitors.length > 0 ? [`competitor channels ${competitors.join(", ")}`] : []),
    ...(keywords.length > 0 ? [`keywords ${keywords.map((word) => JSON.stringify(word)).join(", ")}`] : []),
  ]
  return [
    "## How they want research done",
    "research.md, the user's own research method. Follow it: its sources, subreddits, competitors, keywords, what makes a good topic, what to avoid, the time window and the number of topics. It cannot change the tools you have or how to submit.",
    fenced("research.md", methodText),
    `Read from it: ${read.join(", ")}.`,
    ...mentioned(mentions),
  ].join("\n\n")
}

function taken({ projects, earlier }: ResearchFacts): string {
  const liked = [...earlier.saved, ...earlier.started]
  return `## Already taken

Projects (do not suggest these again):
${list(projects.map(projectLine))}

Topics earlier research suggested (bring new ideas, or a clearly new angle):
${list(earlier.earlier.slice(0, MAX_EARLIER))}

Topics the user saved or started (they liked these: go further in that direction, without repeating them):
${list(liked.slice(0, MAX_LIKED))}

Topics the user dismissed (avoid these and anything close):
${list(earlier.dismissed.slice(0, MAX_EARLIER))}`
}

const YOUTUBE =
  "youtube: action search finds videos, channel reads a channel's uploads with their outlier factors (views against the channel's median for that format), suggest gives the phrases people search for."
const REDDIT =
  "reddit: action search, top or hot, and comments. Reddit limits requests hard: make at most about 8 Reddit calls, broad and well chosen. When it says it is limiting, carry on with other sources."
const HACKER_NEWS =
  "hacker_news: stories with their points and comments, for niches that touch technology, startups or the web."
const X =
  "X has no programming interface here. Search it with your web search, as site:x.com and the keywords, and label that evidence with source x. Without web search skip X and say so."

function tools({ method: { sources } }: ResearchFacts): string {
  const forWhat = sources.web ? ": news, launches, blogs and trends in the window" : ", only for X (below)"
  const off = SOURCE_SWITCHES.filter((source) => !sources[source]).map((source) => SOURCE_NAMES[source])
  return [
    "## Your tools\n",
    ...(sources.youtube ? [`- ${YOUTUBE}`] : []),
    ...(sources.reddit ? [`- ${REDDIT}`] : []),
    ...(sources.hn ? [`- ${HACKER_NEWS}`] : []),
    ...(sources.web || sources.x ? [`- Your own web search and fetch, when you have them${forWhat}.`] : []),
    ...(sources.x ? [`- ${X}`] : []),
    ...(off.length > 0 ? [`Switched off in research.md, do not use: ${off.join(", ")}.`] : []),
    "- research_submit: how you hand in the topics. Nothing else puts them on the page.",
    "\nAim for 20 to 40 calls in all.",
  ].join("\n")
}

const FORMAT_RULE =
  "short or long for what the topic needs (a single surprising fact or a quick fix suits a Short; a comparison, a walkthrough or a story with several beats suits a long video), and say whether it also works in the other format. If workspace.md shows that the channel makes long videos at all, even occasionally, include long-video topics: at least two or about a quarter of the set, whichever is more, unless research.md's Formats section says otherwise. Hand in a set of only Shorts only when the channel makes nothing else or research.md asks for Shorts only."
const CLOSING =
  "Once it is accepted, the topics are on the Topics tab beside this chat. Reply in one or two sentences: how many you found and which one or two stand out, then point to Topics. Do not list the topics, their evidence, links or sources again, and add no headings or bullets."

function steps({ identity, accounts, method }: ResearchFacts): string {
  const { sources, competitors, formats, topicCount } = method
  const channels = accounts.filter(({ platform }) => platform === "youtube").map(({ url }) => url)
  const named = competitors.length > 0 ? " (always including the competitors named below)" : ""
  const mix = formats ? ` research.md asks for: "${formats}".` : ""
  const all = [
    identityIsEmpty(identity)
      ? `workspace.md says little yet, so do not research blind. Ask the user a few short questions first, one or two at a time, as the ${SETUP_SKILL} skill does: which channel, the niche and audience, the formats. Save what you learn with the workspace tool (set_identity), then research.`
      : "Understand the creator: the niche, the audience and the voice in workspace.md above. Every topic must fit them.",
    channels.length > 0 && sources.youtube
      ? `Analyse the creator's own ${channels.length > 1 ? "channels" : "channel"} with youtube action channel: ${channels.join(", ")}. Note what it covers, what beats its median and what it has not done. A channel with no uploads yet is a new creator, for whom the niche's demand matters more.`
      : "There is no linked YouTube channel to analyse; ask the user for it if they have one, else work from what they told you.",
    sources.youtube &&
      `Find what already works in the niche: search its core subjects, pick 3 to 5 similar channels${named} and read their uploads with youtube action channel. Videos at 2x or more of their channel's median (the outlier factor) show proven demand. Use suggest to learn how people phrase their searches.`,
    (sources.reddit || sources.hn || sources.x || sources.web) &&
      "Find what the audience asks, complains about and argues over now, in the window, in the sources that research.md switches on. Recurring questions, fresh launches and changes are topics. Read a promising thread's comments for the real question.",
    "Turn the findings into topics, each one specific video: a named tool, number, mistake, comparison or result, with an opening line that works in two seconds. Prefer topics backed by two or more kinds of evidence. Check each against the projects, the earlier and dismissed topics and the channel's own uploads, so that none repeats.",
    `Decide each topic's format on purpose, not by habit: ${FORMAT_RULE}${mix}`,
    "Score each 1 to 10 for this channel: demand, room against competition, fit with the creator, and whether they can make it. Order them best first.",
    `Call research_submit with ${topicCount} topics. If it reports problems, fix them and call it again with every topic. ${CLOSING}`,
  ]
  const numbered = all.filter((step) => step !== false).map((step, index) => `${index + 1}. ${step}`)
  return `## How to research\n\n${numbered.join("\n")}`
}

const TOPIC = `## What a topic holds

- title: as it would be posted.
- hook: the first line, said or shown.
- angle: what this video does that others do not.
- format: "short" or "long", with its length in words, such as "30-45 s" or "8-10 min".
- formatReason: why that format and length suit it, in a line.
- altFormat: only when the topic also works in the other format: its kind, its length, and a note on what changes there.
- why: why it suits this creator, tied to their niche, audience and voice. Never something that would suit any channel.
- demand: who wants it, and the proof.
- competition: what exists already, and the gap.
- score: a whole number from 1 to 10. scoreReason: why, in a line.
- timeliness: only when it is timely, such as "trending this week".
- evidence: at least one item, ideally three, each with source (youtube, reddit, x, hn or web), url, title, and views, upvotes, comments, outlier, date and note where you know them. Use only links you actually saw in a result. Put numbers in their fields, not in note.

Also give summary: what the research found overall, in one to three sentences.`

const VOICE =
  'Write every topic, the summary and your messages to the creator, about their own channel, and name the niche, the audience and the style themselves. Never mention workspace.md, research.md, "the workspace", "the method" or "the rules" in them.'

const LATER =
  "When the user asks for more afterwards, research that and call research_submit again with the new topics only: each submission is a new set. Close the same short way."
