import { type Accessor, createMemo, createResource, createSignal } from "solid-js"
import type { PublicChat } from "../../../shared/chat/chat"
import type { RunSummary, Topic } from "../../../shared/research/run"
import { bridge } from "../../host/bridge"
import { type HistoryEntry, researchHistory } from "./history"
import { openingRun } from "./opening-run"

/** What the person chose to see; nothing stands for the latest. */
type Picked = { chat: string } | { run: string } | null

/** Which of all research shows: what one chat found, or one run whose chat is gone. */
export function createShownTopics(
  workspace: string,
  all: { runs: Accessor<readonly RunSummary[]>; chats: Accessor<readonly PublicChat[]> },
) {
  const [picked, pick] = createSignal<Picked>(null)
  const opening = createMemo(() => openingRun(all.runs()))
  const history = createMemo(() => researchHistory(all.chats(), all.runs()))
  const entryOf = (run: string | undefined) => history().find((entry) => entry.runs.includes(run ?? ""))
  const latest = () => entryOf(opening().shown?.id)
  const entry = createMemo((): HistoryEntry | undefined => {
    const now = picked()
    const found = now && ("run" in now ? entryOf(now.run) : history().find(({ chatId }) => chatId === now.chat))
    // A chat can be deleted while its topics show.
    return found ?? latest()
  })
  const [loaded, { mutate }] = createResource(
    () => entry()?.runs.join(" "),
    async (ids) => {
      const read = (id: string) => bridge.invoke("research:run", workspace, id).catch(() => null)
      return (await Promise.all(ids.split(" ").map(read))).filter((run) => run !== null)
    },
  )

  return {
    picked,
    pick,
    opening,
    history,
    latest,
    entry,
    /** Those of the entry that were there before may still be on their way out. */
    runs: createMemo(() => (loaded.latest ?? []).filter(({ id }) => entry()?.runs.includes(id))),
    /** Shows a topic as it is now. */
    replace(run: string, topic: Topic): void {
      mutate((runs) =>
        runs?.map((one) =>
          one.id === run ? { ...one, topics: one.topics.map((old) => (old.id === topic.id ? topic : old)) } : one,
        ),
      )
    },
  }
}
