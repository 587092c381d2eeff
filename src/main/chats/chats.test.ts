/*
 * Runs whole chats against a scripted agent and checks what a person would see of them: changed
 * files, notices, versions, search hits and the messages the agent got. The shared `on` gives a
 * test its home folder, project and chats, and `on.order` makes a message text that tells the
 * agent what to write, say, fail with or wait for. A test sends such a message, lets the turn end
 * or holds it open on a file, and then reads the stored items, the disk or `on.heard()`. Turns
 * held open run beside the test, so their effects are polled with `vi.waitFor` before the next
 * step.
 */
import { appendFile, mkdir, readdir, readFile, writeFile } from "node:fs/promises"
import { basename, join } from "node:path"
import { expect, test, vi } from "vitest"
import type { ChatEvent } from "../../shared/chat/event"
import type { ToolItem } from "../../shared/chat/transcript"
import { testChats } from "./test-chats"

/**
 * `on.start()` puts new chats in the place of `on.chats`, as after a restart of the app. A test
 * that restarts must therefore keep the old object itself to be able to stop it, and must read
 * `on.chats` anew afterwards.
 */
const on = testChats()

/**
 * The whole film is one line with a line end, so a new title counts as exactly one line added and
 * one removed.
 */
const film = (title: string) =>
  `export default () => <stage id="stage"><scene id="main"><text id="title">${title}</text></scene></stage>\n`
/** What a chat says of itself, but for what this machine doesn't hold its agent to. */
const notices = async (chat: string) => {
  // The text about this machine's gap depends on where the tests run. It is looked up afresh and
  // filtered out, so that tests can compare the full list of notices.
  const texts = (await on.items(chat)).flatMap((item) => (item.kind === "notice" ? item.text : []))
  await on.chats.harnesses.lookForGaps()
  const gap = on.chats.harnesses.list().find(({ id }) => id === "claude")?.gap
  return texts.filter((text) => text !== gap)
}

test("a turn shows what it changed, and the person undoes and redoes it; what they edit since stays", async () => {
  // Written straight to disk and before the chat exists, so the first message has no edit of the
  // user's to report.
  await writeFile(on.path("index.tsx"), film("First"))
  const chat = await on.chat()
  await on.turn(chat, on.order({ write: { "index.tsx": film("Agent's"), "notes.md": "new\n" }, say: "There." }))
  const { id, files } = await on.last(chat, "changes")
  expect(files).toEqual([
    { path: "index.tsx", status: "modified", added: 1, removed: 1 },
    { path: "notes.md", status: "added", added: 1, removed: 0 },
  ])
  const { checkpoints } = on.chats
  // The patch is asked for by the id of the changes item, which also names the turn to `apply`.
  expect((await checkpoints.diff(chat, id, "index.tsx")).patch).toMatch(/^@@ -1,1 \+1,1 @@\n-.*First.*\n\+.*Agent's/)

  expect(await checkpoints.apply(chat, id, "undo")).toMatchObject({ undone: true })
  expect(await on.read("index.tsx")).toBe(film("First"))
  expect(await readdir(on.project.dir)).not.toContain("notes.md")
  // Undo isn't repeatable, and changes can't be kept while they are undone: the order is undo,
  // redo, and only then something else.
  await expect(checkpoints.apply(chat, id, "undo")).rejects.toThrow("This turn is already undone.")
  await expect(checkpoints.apply(chat, id, "keep")).rejects.toThrow("Redo them first")
  expect(await checkpoints.apply(chat, id, "redo")).not.toHaveProperty("undone")
  expect(await on.read("notes.md")).toBe("new\n")

  // This goes through the projects rather than straight to disk, which is how an edit counts as
  // the person's.
  await on.projects.writeText(on.project.id, "index.tsx", film("By hand"))
  const refusal = "index.tsx changed after this turn. Ask the agent to change it, or edit the file by hand."
  await expect(checkpoints.apply(chat, id, "undo")).rejects.toThrow(refusal)
  // A refused undo is all or nothing: `notes.md` is unchanged since the turn and could be taken
  // back, yet it stays along with `index.tsx`.
  expect([await on.read("index.tsx"), await on.read("notes.md")]).toEqual([film("By hand"), "new\n"])

  await on.turn(chat, "What now?")
  const [first, second] = await on.heard()
  expect(first).not.toContain("the user changed")
  expect(second).toMatch(/^What now\?\n\n<context>\n.*the user changed these project files.*\+.*By hand/s)
  const { versions } = await on.versions.view(on.project.id)
  // Newest first. Read from the end: the start, the agent's turn, the undo, the redo, and last the
  // edit by hand. The refused undo leaves no version.
  expect(versions.map(({ kind, author }) => `${kind} ${author}`)).toEqual([
    ...["auto You", "redo You", "undo You", "agent Claude Code", "start Pelmor"],
  ])
})

test("an agent that ends its turn with an old text hears of that with the next message", async () => {
  await writeFile(on.path("index.tsx"), film("First"))
  await on.projects.compile(on.project.id)
  await on.projects.writeText(on.project.id, "index.tsx", film("Mine"))
  const chat = await on.chat()
  // The agent's text is built from "First", so it drops the person's "Mine". The added `data-x`
  // makes it differ from the earlier text too, so this is an old copy with a change in it and not
  // a plain return to the old file.
  await on.turn(chat, on.order({ write: { "index.tsx": film("First").replace("scene id", "scene data-x id") } }))
  await on.projects.compile(on.project.id)
  // A pass may follow the turn and hold the chat, so its end is awaited before the next message.
  await on.chats.store.get(chat).pass?.done
  await on.turn(chat, "Thanks")
  expect((await on.heard()).at(-1)).toMatch(/^Thanks.*You have written over edits that the user made.*\+.*Mine/s)
})

test("what the app notes in a project's package.json meanwhile is no change of the agent's", async () => {
  const file = async () => JSON.parse(await on.read("package.json"))
  const before = await file()
  const chat = await on.chat()
  const packages = JSON.stringify({ ...before, dependencies: { "left-pad": "1.0.0" } })
  // `until` holds the turn open until `go.txt` exists, which leaves time for the app to write to
  // the same file.
  const order = on.order({ write: { "package.json": packages, "notes.md": "new\n" }, until: "go.txt" })
  await on.chats.turns.send(chat, { text: order })
  // The agent's text is made from `before` and knows no plan. Were the plan set first, the agent's
  // write would wipe it out.
  await vi.waitFor(async () => expect(await file()).toHaveProperty("dependencies"))
  await on.projects.setPlan(on.project.id, { stage: "scheduled", publishAt: "2027-05-07" })
  await writeFile(on.path("go.txt"), "")
  await on.chats.store.get(chat).turn?.done
  const { id, files } = await on.last(chat, "changes")
  // `go.txt` is in the list although the test wrote it: a file put on disk directly during a turn
  // counts as the turn's. `package.json` is there for its dependencies.
  expect(files.map(({ path }) => path)).toEqual(["go.txt", "notes.md", "package.json"])
  // Only the stage is given, and the date set earlier stays, so the plan becomes published with
  // 2027-05-07.
  await on.projects.setPlan(on.project.id, { stage: "published" })
  const plan = { stage: "published", publishAt: "2027-05-07" }
  await on.chats.checkpoints.apply(chat, id, "undo")
  // The undo takes out the dependencies but not the plan, even though the plan changed both during
  // the turn and after it.
  expect(await file()).toEqual({ ...before, plan })
  await on.chats.checkpoints.apply(chat, id, "redo")
  expect(await file()).toMatchObject({ dependencies: { "left-pad": "1.0.0" }, plan })
})

test("an undo leaves out a file that the person edited while the agent was at work", async () => {
  await writeFile(on.path("index.tsx"), film("First"))
  const chat = await on.chat()
  const order = on.order({ write: { "index.tsx": film("Agent's"), "other.tsx": "export {}\n" }, until: "go.txt" })
  await on.chats.turns.send(chat, { text: order })
  // The person's edit has to land on top of the agent's text. Sent earlier, it would be
  // overwritten and the file wouldn't be mixed.
  await vi.waitFor(async () => expect(await on.read("index.tsx")).toContain("Agent's"))
  await on.projects.writeText(on.project.id, "index.tsx", film("Both"))
  expect(on.chats.store.isBusy(on.project.id)).toBe(true)
  expect(on.chats.store.writers(on.project.id)).toEqual([{ key: chat, agent: "Claude Code" }])
  await writeFile(on.path("go.txt"), "")
  await on.chats.store.get(chat).turn?.done
  const changes = await on.last(chat, "changes")
  // Both wrote `index.tsx` during the turn, so it is marked as mixed. The undo below then leaves
  // it at "Both" and removes only `other.tsx`.
  expect(changes.mixed).toEqual(["index.tsx"])
  await on.chats.checkpoints.apply(chat, changes.id, "undo")
  expect(await on.read("index.tsx")).toBe(film("Both"))
  expect(await readdir(on.project.dir)).not.toContain("other.tsx")
})

test("a chat that the app's fall cut short reads as it was, its turn has an end, and earlier turns can be undone", async () => {
  const chat = await on.chat()
  await on.turn(chat, on.order({ write: { "notes.md": "one\n" } }))
  const { id } = await on.last(chat, "changes")
  await on.chats.turns.send(chat, { text: on.order({ write: { "half.md": "half\n" }, until: "never.txt" }) })
  await vi.waitFor(async () => expect(await on.read("half.md")).toBe("half\n"))
  // Its agent still waits for `never.txt` while the new chats start, so this object is kept and
  // stopped at the end of the test.
  const fallen = on.chats
  const events = join(on.home, "agent-chat", "chats", chat, "events.jsonl")
  await fallen.store.transcript(fallen.store.get(chat))
  // Half a JSON line without a line end is what a write cut short leaves behind. Opening the chat
  // has to get past it and keep the events before it.
  await appendFile(events, '{"type":"item.comp')

  on.start()
  await on.projects.load()
  // Written after the restart but before `recover`, so it must not be counted as the cut turn's
  // work: `cutShort.files` holds `half.md` alone, and `mine.md` outlives both undos.
  await on.projects.writeText(on.project.id, "mine.md", "by hand\n")
  const { chat: opened, items } = await on.chats.store.open(chat)
  expect(opened).toMatchObject({ status: "idle", running: false, lastTurnStatus: "interrupted" })
  expect(items.at(-1)).toMatchObject({ kind: "notice", text: "Pelmor closed during this turn; it was stopped." })
  // The status is checked in the opened chat and in the transcript, since both must tell of the
  // same end.
  expect((await on.chats.store.transcript(on.chats.store.get(chat))).lastTurn?.status).toBe("interrupted")
  // The cut turn never got to list its changes. Recovering adds that item, and from then on it can
  // be undone like another turn.
  await on.chats.checkpoints.recover()
  const cutShort = await on.last(chat, "changes")
  expect(cutShort.files).toEqual([{ path: "half.md", status: "added", added: 1, removed: 0 }])
  await on.chats.checkpoints.apply(chat, cutShort.id, "undo")
  await on.chats.checkpoints.apply(chat, id, "undo")
  const left = await readdir(on.project.dir)
  expect(["half.md", "notes.md", "mine.md"].filter((name) => left.includes(name))).toEqual(["mine.md"])
  await on.turn(chat, "Go on")
  expect((await on.heard()).at(-1)).toMatch(/^Go on\n\n<context>/)
  await fallen.stopAll()
})

test("two quick messages begin one turn, and Stop ends it", async () => {
  const chat = await on.chat()
  // Nobody writes `never.txt`, so only Stop ends this turn.
  const text = on.order({ until: "never.txt" })
  // Both are sent without waiting in between. The first has to claim the chat before the second is
  // looked at, or two turns would run at once.
  const [first, second] = await Promise.allSettled([
    on.chats.turns.send(chat, { text }),
    on.chats.turns.send(chat, { text: "Me too" }),
  ])
  expect([first.status, second.status]).toEqual(["fulfilled", "rejected"])
  await vi.waitFor(async () => expect(await on.heard()).toHaveLength(1))
  // The same kind of message that was turned down above is taken with `steer`, as part of the
  // running turn.
  await on.chats.turns.send(chat, { text: "And this", steer: true })
  await vi.waitFor(async () => expect(await on.last(chat, "user")).toMatchObject({ text: "And this", steer: true }))
  expect(await on.chats.interrupt(chat)).toBe(true)
  expect(await notices(chat)).toEqual(["Stopped."])
  // Nothing holds the chat any more, so a second Stop reports false and adds no notice.
  expect(await on.chats.interrupt(chat)).toBe(false)
})

test.each([1, 0])("Stop right behind a further message gives it back, with %i heard before", async (heard) => {
  const chat = await on.chat()
  const { turns, store } = on.chats
  await turns.send(chat, { text: on.order({ until: "never.txt" }) })
  // With 1 this waits until the agent has the first message. With 0 the condition holds at once,
  // so Stop can come before the agent has heard anything.
  await vi.waitFor(async () => expect((await on.heard()).length).toBeGreaterThanOrEqual(heard))
  await turns.send(chat, { text: "And this", steer: true })
  await on.chats.interrupt(chat)
  await vi.waitFor(async () => expect((await notices(chat)).at(-1)).toMatch(/^The agent didn't get this message/))
  expect(store.get(chat).turn).toBeUndefined()
  // The count hasn't grown: the further message went back to the person and never reached the
  // agent.
  expect(await on.heard()).toHaveLength(heard)
})

test("an agent that takes nothing during a turn gets the message as its next one", async () => {
  // Set before the chat is made, so that its agent is the kind that takes no message during a
  // turn.
  vi.stubEnv("PELMOR_AGENT_DRIVER", "oneshot")
  const chat = await on.chat()
  await on.chats.turns.send(chat, { text: on.order({ until: "go.txt" }) })
  await vi.waitFor(async () => expect(await on.heard()).toHaveLength(1))
  await on.chats.turns.send(chat, { text: "Then this", steer: true })
  const isQueued = { level: "info", text: expect.stringContaining("it will be sent next") }
  await vi.waitFor(async () => expect(await on.last(chat, "notice")).toMatchObject(isQueued))
  await writeFile(on.path("go.txt"), "")
  await vi.waitFor(async () => expect((await on.heard()).at(-1)).toContain("Then this"))
  await on.chats.store.get(chat).turn?.done
  // One turn for the order and one for the message that waited, though the person never sent it
  // again.
  expect(on.chats.store.get(chat).meta.turns).toBe(2)
})

test.each(["Stop", "the app's end", "its fall"])(
  "what waits for an agent that takes nothing is there after %s",
  async (how) => {
    vi.stubEnv("PELMOR_AGENT_DRIVER", "oneshot")
    const chat = await on.chat()
    await on.chats.turns.send(chat, { text: on.order({ until: "never.txt" }) })
    await vi.waitFor(async () => expect(await on.heard()).toHaveLength(1))
    await on.chats.turns.send(chat, { text: "Then this", attachments: [on.path("index.tsx")], steer: true })
    await vi.waitFor(async () => expect((await notices(chat)).at(-1)).toContain("it will be sent next"))
    // The last two cases replace `on.chats`; this one is stopped at the end, which "its fall"
    // needs, as nothing stopped its agent before.
    const before = on.chats
    if (how === "Stop") await before.interrupt(chat)
    else {
      if (how === "the app's end") await before.stopAll()
      on.start()
      await on.projects.load()
    }
    await vi.waitFor(async () => expect((await notices(chat)).at(-1)).toMatch(/^The agent didn't get this message/))
    const items = (await on.items(chat)).filter(({ kind }) => kind === "user")
    // The order and the waiting message, each once: giving it back must not add a second copy, and
    // its attachment has to be there still.
    expect(items).toHaveLength(2)
    expect(items[1]).toMatchObject({ text: "Then this", attachments: [on.path("index.tsx")] })
    // Once given back, it is no longer kept as unsent, so it can't be given back a second time.
    expect(on.chats.store.get(chat).meta.unsent).toBeUndefined()
    expect(await on.heard()).toHaveLength(1)
    await before.stopAll()
  },
)

test("a session that is gone begins anew with the conversation, and a failure is told once", async () => {
  const chat = await on.chat()
  await on.turn(chat, "Make it blue")
  // A live session would simply go on and never look at the saved id. With it closed, the next
  // turn has to resume by "lost" and fails to find it.
  await on.chats.sessions.close(on.chats.store.get(chat))
  on.chats.store.save(on.chats.store.get(chat), { sessionId: "lost" })
  await on.turn(chat, on.order({ fail: "Prompt is too long" }))
  expect(await notices(chat)).toEqual([expect.stringContaining("Previous session not found"), "Prompt is too long"])
  expect((await on.items(chat)).at(-1)).toMatchObject({ level: "error", harness: "claude" })
  // The new session knows nothing of the chat, so the earlier messages travel along with the new
  // one.
  expect((await on.heard()).at(-1)).toMatch(/<conversation>\nUSER: Make it blue\nASSISTANT: Done.\n<\/conversation>/)
  // After the failure no session id is kept, so the next turn doesn't resume the session that
  // failed.
  expect(on.chats.store.get(chat).meta.sessionId).toBeUndefined()
})

test("a chat that is deleted at work leaves nothing, and no id reaches out of the chats' folder", async () => {
  const chat = await on.chat()
  await on.chats.turns.send(chat, { text: on.order({ write: { "notes.md": "x" }, until: "never.txt" }) })
  await vi.waitFor(async () => expect(await on.heard()).toHaveLength(1))
  await on.chats.remove(chat)
  // Emptied only after the deletion, so that an event that still comes for the deleted chat would
  // show up here.
  on.events = []
  expect(await readdir(join(on.home, "agent-chat", "chats"))).toEqual([])
  expect(await on.chats.list()).toEqual([])
  expect(on.events).toEqual([])
  const kept = await on.chat()
  // As a path, the last id leads back to a chat that exists. It must be refused all the same,
  // because an id is looked up and not followed.
  for (const id of ["", ".", "..", `../chats/${kept}`]) {
    await expect(on.chats.remove(id)).rejects.toThrow("This chat is not there")
    await expect(on.chats.search({ chatId: id })).rejects.toThrow("This chat is not there")
  }
  expect(await readFile(join(on.home, "agent-chat", "chats", kept, "meta.json"), "utf8")).toContain(kept)
})

test("pictures that tools showed in a deleted chat go with it, unless another one shows them too", async () => {
  const [gone, other] = [await on.chat(), await on.chat()]
  const show = async (picture: string, ...chats: string[]) => {
    const image = on.chats.attachments.asFile({ mediaType: "image/png", data: btoa(picture) })
    // Only the fields that matter for finding pictures are filled in, hence the casts.
    const item = { kind: "tool", images: [image] } as ToolItem
    for (const chat of chats) await on.chats.store.files.append(chat, { type: "item.completed", item } as ChatEvent)
    return basename(image.path!)
  }
  await show("only here", gone)
  const shared = await show("in both", gone, other)
  // No tool showed this one in a chat, so the deletion has no reason to touch it.
  const { name: pasted } = on.chats.attachments.paste(Buffer.from("a logo"), "image/png")
  await on.chats.remove(gone)
  const left = () => readdir(join(on.home, "agent-chat", "attachments"))
  // Polled, because `remove` returns before the pictures are gone.
  await expect.poll(left).toEqual([pasted, shared])
})

test("agents find what was said in other chats", async () => {
  const [one, other] = [await on.chat(), await on.chat()]
  await on.turn(one, on.order({ say: 'Captions are "yellow" now.' }))
  await on.turn(other, "What colour?")
  // Case and word order don't matter. The asking chat is excluded, or an agent would find its own
  // question.
  const found = await on.chats.search({ query: '"YELLOW" captions', exclude: other })
  // Messages count from 0: the order is 0 and the answer is 1.
  expect(found).toMatchObject({ hits: [{ chatId: one, index: 1, role: "assistant" }] })
  // Without a query the search lists recent chats, and with a chat's id it gives that chat's
  // messages.
  expect(await on.chats.search({ exclude: other })).toMatchObject({ mode: "recent", chats: [{ chatId: one }] })
  expect(await on.chats.search({ chatId: one })).toMatchObject({ omitted: 0, messages: [{ role: "user" }, {}] })
})

test("an agent learns where to find what a message mentions, and hashtags stay what they are", async () => {
  await mkdir(on.path("skills/reels"), { recursive: true })
  await writeFile(on.path("skills/reels/SKILL.md"), "---\nname: reels\ndescription: Use here.\n---\n\nCut fast.\n")
  await on.turn(await on.chat(), "Follow #reels, and end with #sunday.")
  // `#sunday` matches no skill, so it gets no line in the list, and both words stay in the
  // sentence as typed.
  expect(await on.heard()).toEqual([
    `Follow #reels, and end with #sunday.\n\nMentioned above:\n#reels: ${on.path("skills/reels/SKILL.md")} (project skill)`,
  ])
})
