import type { LinkedAccount } from "../../workspaces/accounts"

/** A YouTube channel as people name it. */
export const channelLabel = ({ handle, url }: LinkedAccount): string => (handle ? `@${handle}` : url)

/** The research method that a workspace starts with. What the app reads out of it is in `parse-method.ts`. */
export function methodTemplate(name = "this workspace", accounts: readonly LinkedAccount[] = []): string {
  const channels = accounts.filter(({ platform }) => platform === "youtube").map(channelLabel)
  const own = channels.length > 0 ? ` This workspace's own channel (${channels.join(", ")}) is always analysed.` : ""
  return `# How to research topics for ${name}

Pelmor's research agent follows this file on every run. Edit it freely: change a line, add your own, or switch a source off by changing [x] to [ ].

## Goal

Find videos this channel can make next: topics its audience is already asking about, that have room for a new take, and that suit the channel's identity in workspace.md.

## Sources

- [x] YouTube: searches, this channel's own uploads and competitors' uploads, and the outliers among them
- [x] Reddit: the subreddits below, and searches across Reddit
- [x] Hacker News
- [x] X (Twitter), through the agent's own web search when it has one
- [x] Web: news, trends and blogs, through the agent's own web search

## Subreddits

Leave this empty to let the agent choose subreddits from the niche, or list your own, one per line.

## Competitor channels

Channels to measure against, one per line (an @handle or a URL). The agent also finds similar ones.${own}

## Keywords and themes to watch

Words, tools or themes every run should look into, one per line. Leave it empty to let the agent pick them from workspace.md.

## What makes a good topic for this channel

- A specific promise: a named tool, number, mistake or result, not a broad subject
- Proven demand: people ask about it, or similar videos beat their channel's usual views
- Room for a new take: not already answered well by the top videos
- Something this creator can make with what they have, in their own voice
- A hook that works in the first two seconds

## Avoid

- Topics this channel has already covered
- Titles the video cannot pay off
- Generic list videos ("10 tips for…") without a sharp angle

## Formats

Shorts and long videos

The mix of formats to aim for, in your words: "shorts and long", "mostly long", "shorts only", "7 shorts, 3 long". Each topic still gets the format that suits it, and says when it also works in the other.

## Time window

Last 30 days

## Number of topics

10
`
}
