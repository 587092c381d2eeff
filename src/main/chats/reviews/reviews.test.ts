/*
 * Plays whole chats against a test harness and follows what reviews do to them: when an edit
 * starts one, what the agent is told of it, what is refused meanwhile and how it ends. The review
 * itself is replaced by prepared answers, so no test here renders a film or starts a reviewer. Two
 * helpers carry most tests: one records the orders that reach the reviewer, the other waits until
 * a chat is quiet. The last test concerns another kind of review, which looks back over a chat.
 */
import { mkdir, writeFile } from "node:fs/promises"
import { expect, test, vi } from "vitest"
import type { ReviewFinding, ReviewItem } from "../../../shared/chat/transcript"
import { Failure } from "../../../shared/failure"
import { testChats } from "../test-chats"
import { editedScenes, isEdit } from "./edited"
import type { ProjectReview, ReviewOrder } from "./project-reviews"

const on = testChats()

const finding: ReviewFinding = {
  severity: "major",
  type: "caption",
  time: 2,
  problem: "It overflows.",
  fix: "Shorten it.",
}
/**
 * With no findings this is a pass, so a test states the outcome just by what it hands in.
 */
const verdict = (...issues: ReviewFinding[]): ProjectReview => ({
  ...{ verdict: issues.length > 0 ? "fail" : "pass", summary: "Seen.", issues, notChecked: ["speech"], toolCalls: {} },
  ...{ compileError: null, harness: "claude", label: "Claude Code", scene: "main", sceneName: "Main" },
})

/** What answers each review in turn; gives what was asked. */
function reviewers(...answers: ((order: ReviewOrder) => Promise<ProjectReview>)[]): ReviewOrder[] {
  const asked: ReviewOrder[] = []
  vi.spyOn(on.chats.projectReviews, "review").mockImplementation((order) => {
    asked.push(order)
    // Each call uses up one answer. A review more than the test prepared finds none and throws, so
    // it does not go unnoticed.
    return answers.shift()!(order)
  })
  return asked
}

/** Until neither a turn nor a review holds the chat. */
async function rest(chat: string): Promise<void> {
  // Read anew on each round, because the end of a turn can start a review and the end of a review
  // can start a turn. It returns only after a look that finds neither.
  const { turn, pass } = on.chats.store.get(chat)
  await (turn?.done ?? pass?.done)
  if (turn || pass) await rest(chat)
}

const reviewsIn = async (chat: string) =>
  (await on.items(chat)).filter((item): item is ReviewItem => item.kind === "review")

test("what a review of an edit finds goes to the agent as one turn, which is not reviewed by itself", async () => {
  const asked = reviewers(
    async () => verdict(finding),
    async () => verdict(),
  )
  const chat = await on.chat()
  // A turn that changes only notes leaves nothing for a viewer to see, so no review may start.
  await on.turn(chat, on.order({ write: { "notes.md": "no edit" } }))
  expect(on.chats.store.get(chat).pass).toBeUndefined()
  await on.turn(chat, `Add a caption. ${on.order({ write: { "a.tsx": "export {}\n" } })}`)
  await rest(chat)
  // Still one, though the agent had another turn after the review: that turn came from the review
  // itself.
  expect(asked).toHaveLength(1)
  expect(asked[0]).toMatchObject({ activeScene: true, order: ["claude", "opencode", "codex"] })
  expect(asked[0]!.brief?.text).toContain("- Add a caption.")
  // A user message with an origin is listed under that origin. The two entries "review" are
  // therefore different things: the review's own item, and the message that passes its findings to
  // the agent.
  const kinds = (await on.items(chat)).map((item) => (item.kind === "user" && item.origin) || item.kind)
  expect(kinds.slice(-6)).toEqual(["user", "assistant", "changes", "review", "review", "assistant"])
  expect((await on.heard()).at(-1)).toContain("1. [major, caption, 2s] It overflows. Fix: Shorten it.")
  expect((await reviewsIn(chat))[0]).toMatchObject({
    status: "issues",
    sent: true,
    reviewer: "Claude Code",
    scene: "main",
  })

  // The request returns while the review is still running, so the result is read only after the
  // chat is at rest.
  expect(await on.chats.reviews.request(chat)).toMatchObject({ trigger: "manual", status: "running" })
  await rest(chat)
  // A review that passes has nothing to hand on, so sent stays unset.
  expect((await reviewsIn(chat)).map(({ status, sent }) => [status, sent])).toEqual([
    ["issues", true],
    ["passed", undefined],
  ])
})

test("an agent that goes on by itself under a review is reviewed again, after it", async () => {
  let free = () => {}
  // The first review stays open until free is called, which lets a turn run underneath it.
  const asked = reviewers(
    () => new Promise((end) => (free = () => end(verdict()))),
    async () => verdict(),
  )
  const chat = on.chats.store.get(await on.chat())
  await on.turn(chat.meta.id, on.order({ write: { "a.tsx": "export {}\n" } }))
  await vi.waitFor(() => expect(asked).toHaveLength(1))
  let done = (_: { status: "completed" }) => {}
  // Stands for a turn that the agent begins without a message. It lasts until done settles the
  // promise.
  on.chats.turns.follow(chat, new Promise((end) => (done = end)))
  // The file is written only after the turn has started, so that the change falls within it.
  await chat.turn?.start?.ready
  const scenes = (text: string) => `<stage><scene id="a" /><scene id="b">${text}</scene></stage>\n`
  await writeFile(on.path("b.tsx"), scenes("<text />"))
  done({ status: "completed" })
  await chat.turn?.done
  // The turn is over, but the first review still holds the chat, so the second has to wait.
  expect(asked).toHaveLength(1)
  free()
  await vi.waitFor(() => expect(asked).toHaveLength(2))
  // The file is new, so both of its scenes count as edited, not only the one with text in it.
  expect(asked[1]).toMatchObject({ editedScenes: ["a", "b"] })
  await rest(chat.meta.id)
})

test("only what a viewer sees or hears is reviewed, where it was changed", async () => {
  // A package.json with a part about publishing, which is no edit, and dependencies, which can
  // change what the film shows.
  const pkg = (publish: string, dependencies = {}) => JSON.stringify({ dependencies, pelmor: { publish } })
  const changed = (path: string, before: string, after: string) => [{ path, before, after }]
  expect(isEdit(changed("package.json", pkg("Old title"), pkg("New title")))).toBe(false)
  expect(isEdit(changed("package.json", pkg("Old title"), pkg("Old title", { maps: "1" })))).toBe(true)
  const scenes = (text: string) => `export default () => <stage><scene id="a" /><scene id="b">${text}</scene></stage>`
  // Only the text in b differs, so a is not named although it stands in the same file.
  expect(await editedScenes(changed("index.tsx", scenes("Old"), scenes("New")))).toEqual(["b"])
  const title = (text: string) => `export const Title = () => <text>${text}</text>\nexport const Logo = () => <rect />`
  // The files around the change. Title is used by Intro, and Intro by scene b, so a change in
  // title.tsx leads through intro.tsx to b.
  const texts = new Map([
    ["index.tsx", scenes("<Intro />")],
    ["intro.tsx", `import { Title } from "./title"\nexport function Intro() { return <Title /> }`],
  ])
  expect(await editedScenes(changed("title.tsx", title("Old"), title("New")), texts)).toEqual(["b"])
})

test("a review holds the chat until it is stopped, and a reviewer that fails says why and costs nothing more", async () => {
  const signedOut = new Failure("unavailable", "Claude Code is signed out.", { advice: "Tell the user." })
  reviewers(
    ({ signal, onStage }) => {
      onStage?.("rendering", { reviewer: "Claude Code", scene: "main" })
      // Rejects with an ordinary error when stopped, yet the item below must read as canceled and
      // not as failed with "ended".
      return new Promise((_, fail) => signal.addEventListener("abort", () => fail(new Error("ended"))))
    },
    async () => Promise.reject(signedOut),
  )
  const chat = await on.chat()
  await on.chats.reviews.request(chat)
  await vi.waitFor(async () =>
    expect((await reviewsIn(chat))[0]).toMatchObject({ status: "running", stage: "rendering" }),
  )
  expect((await on.chats.list())[0]).toMatchObject({ running: true, reviewing: true })
  // A message is refused while the review runs, and is not queued behind it.
  await expect(on.chats.turns.send(chat, { text: "Hello" })).rejects.toThrow("the review is still looking at the edit")
  expect(await on.chats.interrupt(chat)).toBe(true)
  await on.chats.reviews.request(chat)
  await rest(chat)
  expect(await reviewsIn(chat)).toMatchObject([
    { status: "canceled", error: "Review stopped." },
    { status: "failed", error: "Claude Code is signed out." },
  ])
  // Neither the stopped review nor the failed one sent the agent anything.
  expect(await on.heard()).toEqual([])
})

test("the person turns reviews of edits off, and chooses who reviews", async () => {
  const asked = reviewers(async () => verdict())
  const { reviews } = on.chats
  // An unknown harness falls back to "auto", while the valid part of the same change is still
  // taken.
  expect(await reviews.change({ auto: false, harness: "gemini" as never })).toEqual({ auto: false, harness: "auto" })
  // Only the harness is given, and auto keeps the value set before.
  expect(await reviews.change({ harness: "codex" })).toEqual({ auto: false, harness: "codex" })
  const chat = await on.chat()
  await on.turn(chat, on.order({ write: { "a.tsx": "export {}\n" } }))
  expect(await reviewsIn(chat)).toEqual([])
  // Turning off automatic reviews leaves a review by request possible.
  await reviews.request(chat)
  await rest(chat)
  expect(asked[0]!.order).toEqual(["codex"])
})

test("a chat that has gone quiet is looked through for what is worth remembering", async () => {
  // A short wait, so that the quiet after the third turn is over within the test.
  vi.stubEnv("PELMOR_REVIEW_MS", "50")
  await mkdir(on.path(".claude"))
  await writeFile(on.path(".claude/settings.json"), "{}")
  const chat = await on.chat()
  for (const text of ["One", "Two"]) await on.turn(chat, text)
  // Two turns are not enough to set it off: the agent has heard just the two messages.
  expect(await on.heard()).toHaveLength(2)
  await on.turn(chat, "Three")
  const { meta } = on.chats.store.get(chat)
  // The look back runs on its own after the turn, so its end shows only in this count.
  await vi.waitFor(() => expect(meta.reviewedTurns).toBe(3))
  expect((await on.heard()).at(-1)).toMatch(/^This is a background review/)
  expect(await on.heard()).not.toContain("a project's hook")
  // What the background review asks of the agent does not appear as a message in the chat.
  expect((await on.items(chat)).filter(({ kind }) => kind === "user")).toHaveLength(3)
})
