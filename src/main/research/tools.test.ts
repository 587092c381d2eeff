/*
 * Runs the research tools as a chat would, with a workspace method parsed from text and with sites
 * replaced by functions that note what they were asked. The tests cover what the tools add to the
 * sources: switched-off sources, missing arguments, the workspace's time window, and the limit on
 * slow video listings.
 */
import { expect, test, vi } from "vitest"
import type { ToolContext } from "../calls/tool"
import { parseMethod } from "./method/parse-method"
import type { Research } from "./research"
import { ResearchSources } from "./sources/sources"
import { listed } from "./sources/test-sites"
import { researchTools } from "./tools"

/** The tools in a chat whose workspace has this research method, and what they asked of sites. */
function toolsWith(method: string) {
  // Web requests and video listings share this one log, so an empty log proves that neither was
  // made.
  const asked: string[] = []
  const list = vi.fn(async (target: string, _limit: number, _signal?: AbortSignal) => {
    asked.push(target)
    return [listed("a")]
  })
  const fetch = async (url: string) => {
    asked.push(url)
    // One body serves both sites: `hits` is read for Hacker News and `data.children` for Reddit.
    return Response.json({ hits: [], data: { children: [] } })
  }
  const tools = researchTools({
    research: { scope: async () => ({ method: parseMethod(method) }) } as unknown as Research,
    researchSources: new ResearchSources({ userAgent: "Pelmor/1", fetch, list }),
  })
  const call = async (name: string, args: Record<string, unknown>, signal = new AbortController().signal) =>
    tools.find((tool) => tool.name === name)!.run(args, { signal, chatId: "c" } as ToolContext)
  return { asked, list, call }
}

test.each([
  ["hacker_news", { query: "a" }, "Hacker News is switched off in this workspace's research.md. Use the sources"],
  ["reddit", { action: "hot" }, 'Pass subreddit for action "hot", such as "youtubers".'],
  ["reddit", { action: "comments" }, "Pass url: the thread's link"],
  ["reddit", { query: " " }, "Pass query: the words to search Reddit for."],
  ["youtube", { action: "channel" }, "Pass channel: an @handle"],
  ["youtube", { action: "suggest" }, "Pass query: the start of a search"],
])("%s with %j asks no site, and says what to do", async (name, args, sentence) => {
  // Hacker News isn't ticked here, which is what the first row needs. The other two are on, so
  // their rows fail on the arguments alone.
  const { call, asked } = toolsWith("## Sources\n- [x] Reddit\n- [x] YouTube")
  await expect(call(name, args)).rejects.toThrow(sentence)
  expect(asked).toEqual([])
})

test("without a time the workspace's own window counts", async () => {
  const { call, asked } = toolsWith("## Time window\n3 months")
  await call("reddit", { query: "a" })
  await call("reddit", { query: "a", time: "day" })
  await call("hacker_news", { query: "a" })
  // Three months are more than Reddit's "month", so the next span, "year", is asked for. The
  // second call shows that a time of its own goes before the workspace's window.
  expect(asked).toMatchObject([/t=year/, /t=day/, /created_at_i/].map((part) => expect.stringMatching(part)))
})

test("a video site that takes too long is told from an agent that gave up", async () => {
  const { call, list } = toolsWith("")
  const late = new AbortController()
  // Puts a signal that the test controls in the place of the 90-second timer, so nobody has to
  // wait. It must be set before the calls that ask for it.
  const limit = vi.spyOn(AbortSignal, "timeout").mockReturnValue(late.signal)
  // This listing never settles, so only a signal can end the calls.
  list.mockReturnValue(new Promise(() => {}))
  const slow = call("youtube", { query: "a" })
  const giveUp = new AbortController()
  const givenUp = call("youtube", { query: "b" }, giveUp.signal)
  await expect.poll(() => list.mock.calls.length).toBe(2)
  // The agent's call has to end before the time limit strikes, because both calls were given the
  // same `late` signal.
  giveUp.abort()
  await expect(givenUp).rejects.toMatchObject({ code: "canceled" })
  late.abort()
  await expect(slow).rejects.toThrow("YouTube did not answer within 90 seconds. Try a narrower query once")
  expect(limit).toHaveBeenCalledWith(90_000)
  // Without this, later users of `AbortSignal.timeout` in this run would get a signal that is
  // already aborted.
  limit.mockRestore()
})
