// A research chat with a real agent program and a scripted model, on stand-ins of the sites that it reads: it finds topics
// on a day on which Reddit shows its feed only and Hacker News limits requests, hands them in with a mistake, mends that,
// and a topic becomes a project. `node build.mjs` first, then `node bench/run.mjs research claude`.
import { chmod, mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { researchHandlers } from "../src/main/research/handlers"
import { startTestSites } from "../src/main/research/sources/test-sites"
import type { HarnessId } from "../src/shared/chat/transcript"
import { expect, finish, lineOf, newHome, startChatApp } from "./agents/chat-app"
import { programs } from "./agents/programs"
import type { Block } from "./agents/scripted-model"

process.env.PELMOR_AUTO_REVIEW = "0"
/**
 * The cast checks nothing. A name that `programs` does not know fails further down, where `pelmor`
 * is taken from its entry.
 */
const harness = (process.argv[3] ?? "claude") as HarnessId
const sites = await startTestSites()
/**
 * Kept before the replacement below, which would otherwise call itself for every other address.
 */
const network = globalThis.fetch
/**
 * Looks at the host name alone, so a site's name within a path or query does not divert a request.
 * The address must be a string or a `URL`: a `Request` turned into a string cannot be parsed.
 */
const isSite = (address: unknown) => /reddit|algolia|suggestqueries/.test(new URL(String(address)).hostname)
globalThis.fetch = (address, init) => (isSite(address) ? sites.fetch(address, init) : network(address, init))

/** What the downloader prints of each video. */
const listing = [1000, 1200, 9000].map((views, index) =>
  JSON.stringify({ id: `v${index}`, title: `Video ${index}`, channel: "Builder", duration: 600, view_count: views }),
)
const home = await newHome()
const bin = join(home, "hidden-app", "bin")
// The folder is named after the version in `yt-dlp.json`, so the two have to change together.
await mkdir(join(bin, "1"), { recursive: true })
await writeFile(join(bin, "yt-dlp.json"), JSON.stringify({ version: "1", checkedAt: Date.now() }))
for (const name of ["yt-dlp_linux", "yt-dlp_linux_aarch64", "yt-dlp_macos"]) {
  // A shell script takes the downloader's place and prints the same three videos whatever its
  // arguments are. The quotes around `END` keep the shell from expanding anything in the JSON.
  await writeFile(join(bin, "1", name), `#!/bin/sh\ncat <<'END'\n${listing.join("\n")}\nEND\n`)
  await chmod(join(bin, "1", name), 0o755)
}

const topic = {
  title: "I let an agent loose on a copy of my repo",
  hook: "It deleted everything in nine seconds.",
  angle: "A real test with a real loss, on camera",
  format: "short",
  length: "45 s",
  why: "You test tools before others trust them",
  demand: "Threads with hundreds of answers ask for it",
  competition: "Others talk about it, nobody shows it",
  score: 9,
  scoreReason: "Asked for everywhere, shown nowhere",
  evidence: [{ source: "reddit", url: "https://www.reddit.com/r/ClaudeAI/comments/a1", title: "It ran rm -rf" }],
}
const { pelmor } = programs[harness]!
/**
 * One entry for each answer of the model, in order. The fourth hands in a score of 11, which is to
 * be turned down, and the fifth the same topic with its 9.
 */
const steps: Block[][] = [
  [pelmor("youtube", { action: "channel", channel: "@builder" })],
  [pelmor("reddit", { query: "agents delete" })],
  [pelmor("hacker_news", { query: "agents" })],
  [pelmor("research_submit", { summary: "People fear agents.", topics: [{ ...topic, score: 11 }] })],
  [pelmor("research_submit", { summary: "People fear agents.", topics: [topic] })],
  [{ text: "One topic, and it is a strong one: see Topics." }],
]
/**
 * Counts the tool results that a request carries, in any of three wire formats. That number is the
 * index of the next step: a request without results gets the first entry, one with five gets the
 * closing text.
 */
const results = (body: unknown) =>
  JSON.stringify(body).match(/"type":"(tool_result|function_call_output)"|"functionResponse"/g)?.length ?? 0

/**
 * Requests without the sentence of the research task get no scripted step, so other calls of the
 * agent program do not disturb the count.
 */
const on = await startChatApp(
  harness,
  (body) =>
    JSON.stringify(body).includes("Research video topics for this creator") ? steps[results(body)] : undefined,
  home,
)
const { chats, projects, app, model } = on
const calls = researchHandlers(app.services)
// Set before the task starts, since the agent's first requests to the sites come with it.
Object.assign(sites.day, { reddit: "refused", hackerNews: "limited" })
const { workspace } = await calls["research:state"]()
const { chatId } = await calls["research:task"](workspace.id, { harness, autoApprove: true })
// The items are read only once the turn is over. If there is no turn any more, there is nothing to
// wait for.
await chats.store.get(chatId).turn?.done
const { items } = await chats.store.open(chatId)
for (const item of items) console.log(`    ${lineOf(item)}`)

/**
 * The script counts results across the conversation, so the last request still holds what the
 * earlier tools answered, and one text serves the checks below.
 */
const heard = JSON.stringify(model.requests.at(-1))
// Of the three listed videos one has 9000 views beside 1000 and 1200.
expect("the agent sees how far a video went beyond its channel", heard.includes("outlier"))
expect("it hears that Reddit counts nothing today", heard.includes("no vote or comment counts"))
expect("it hears where to go on while Hacker News limits it", heard.includes("for about 600 seconds. Use another"))
expect("it hears what is wrong with its topics", heard.includes("topics[0].score: "))
const { runs } = await calls["research:state"]()
// Exactly one run also shows that the attempt with the wrong score left none behind.
expect("the mended topics stand on the page", runs.length === 1 && runs[0]!.topics === 1)
expect(
  "and in the chat",
  items.some(({ kind }) => kind === "topics"),
)
expect(
  "the chat is named after its task",
  chats.store.get(chatId).meta.title === `Find video topics for ${workspace.name}`,
)
expect("no site was asked more often than it allows", sites.asked.length === 3)

const { projectId } = await calls["research:start-project"](workspace.id, runs[0]!.id, "t1")
const brief = await readFile(join(projects.get(projectId).dir, "brief.md"), "utf8")
// The line break is part of the check, so the title has to be the whole first line.
expect("the topic is a project with its brief", brief.startsWith(`# ${topic.title}\n`))

await on.stop()
sites.close()
finish()
