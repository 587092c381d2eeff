/*
 * Holds the state of one workspace's research page and carries out what can be done there. Two
 * readings, of the workspace's research facts and of its saved topics, are fetched through the
 * bridge and read again when an event or an action changes them. The choice of what shows lives in
 * createShownTopics, which gets the runs and chats as accessors and is steered with `pick`.
 * Requests from elsewhere in the app arrive as an ask, which an effect answers once what it needs
 * is there. The chat itself is handed in later through `setChat`, so code here has to cope with
 * its absence.
 */
import { createEffect, createResource, createSignal, on, onCleanup } from "solid-js"
import type { ResearchTask } from "../../../shared/chat/chat"
import type { Topic } from "../../../shared/research/run"
import { bridge } from "../../host/bridge"
import type { ResearchChatApi } from "../chat/agent-chat"
import { researchAsk, takeResearchAsk } from "../chat/open-research"
import type { ResearchRequest } from "../chat/session/chat-session"
import { newProjectFromTopic } from "../dashboard/new-project/new-project"
import { switchWorkspace } from "../dashboard/workspaces/workspaces"
import { openProject } from "../project/open-project"
import { createStored } from "../ui/stored"
import { attempt, errText, notify } from "../ui/toast"
import type { HistoryEntry } from "./history"
import { createShownTopics } from "./shown-topics"

export type ResearchTab = "topics" | "saved" | "history"

const isShownValue = (value: unknown): value is "on" | "off" => value === "on" || value === "off"
/**
 * Kept outside createResearch, so the pages of all workspaces share one choice.
 */
const [chatShown, setChatShown] = createStored<"on" | "off">("pelmor:research-chat", "on", isShownValue)

export type Research = ReturnType<typeof createResearch>

/** The topics that were found for a workspace, and the chat in which more are looked for. */
export function createResearch(workspace: string) {
  const facts = createReading(() => bridge.invoke("research:state", workspace))
  const saved = createReading(() => bridge.invoke("research:saved", workspace))

  const [chat, setChat] = createSignal<ResearchChatApi>()
  const [tab, setTab] = createSignal<ResearchTab>("topics")
  const [isMethodOpen, setIsMethodOpen] = createSignal(false)
  // Only ids are kept, so the details follow the topic as it changes instead of showing an old
  // copy.
  const [detail, setDetail] = createSignal<{ run: string; topic: string } | null>(null)

  const topics = createShownTopics(workspace, {
    runs: () => facts.value()?.runs ?? [],
    chats: () => chat()?.chats() ?? [],
  })
  // `replace` and `pick` are held back from what is returned; callers go through the methods
  // below, which also keep the tab and the chat in step.
  const { replace, pick, ...shown } = topics
  const { picked, history } = shown

  // A saved topic may come from a run that isn't showing, so the saved list is searched when the
  // shown runs don't have it.
  const findTopic = (at: { run: string; topic: string } | null) =>
    shown
      .runs()
      .find(({ id }) => id === at?.run)
      ?.topics.find(({ id }) => id === at?.topic) ??
    saved.value()?.find(({ runId, topic }) => runId === at?.run && topic.id === at.topic)?.topic

  function showChat(id?: string): void {
    setChatShown("on")
    if (id) chat()?.open(id)
  }

  // The loaded copy is swapped at once, so the card changes without waiting; the two readings then
  // catch up in the background.
  function changed(run: string, topic: Topic): void {
    replace(run, topic)
    saved.reread()
    facts.reread()
  }

  // The bridge answers with the topic in its new state, and that answer is what gets shown. If the
  // call fails, nothing here has changed yet.
  async function act(run: string, topic: Topic, action: "save" | "unsave" | "dismiss" | "restore"): Promise<void> {
    await attempt(async () => {
      changed(run, await bridge.invoke("research:topic", workspace, run, topic.id, action))
      if (action === "dismiss") notify(`Dismissed "${topic.title}". Later research avoids it.`)
    })
  }

  // Without a chat the task is not started, though the chat is still set to show.
  async function begin(task: ResearchTask, isFresh = false): Promise<void> {
    showChat()
    await chat()?.startTask(task, isFresh)
  }

  onCleanup(
    bridge.on("research:changed", (event) => {
      // The event reaches the page of every workspace, so others are passed over.
      if (event.workspace !== workspace) return
      facts.reread()
      saved.reread()
      // The changed run replaces whatever was picked before.
      pick({ run: event.runId })
      setTab("topics")
    }),
  )
  onCleanup(bridge.on("workspace:changed", facts.reread))

  // Remembers that an ask already decided what shows, so the chat that opens by itself doesn't
  // override it below.
  let hasAnswered = false
  createEffect(() => {
    // Both are read before any return, so the effect runs again when either changes. Reading the
    // chat later would leave an early return without a subscription to it.
    const [ask, api] = [researchAsk(), chat()]
    if (!ask) return
    // The ask is left in place for the other workspace's page, and dropped only if that workspace
    // doesn't open.
    if (ask.workspace && ask.workspace !== workspace) {
      // Its own page takes it over.
      void switchWorkspace(ask.workspace).then((isOpen) => isOpen || takeResearchAsk(ask))
      return
    }
    // A run can be picked without the chat, but opening a chat or starting a task has to wait for
    // it.
    if (!ask.runId && !api) return
    hasAnswered = true
    takeResearchAsk(ask)
    if (ask.runId) pick({ run: ask.runId })
    else if (ask.chatId) {
      showChat(ask.chatId)
      pick({ chat: ask.chatId })
    } else if (ask.task) void begin(ask.task, true)
    setTab("topics")
  })

  let isFirst = true
  createEffect(
    on(
      () => chat()?.chatId(),
      (id) => {
        // The first id is not used up by an empty one, so `isFirst` still holds when a real chat
        // appears. Only the chat id is tracked here; the picked entry and the history are read
        // without subscribing.
        if (!id) return
        // The newest chat opens by itself, which is no wish to see its topics.
        const isWanted = !isFirst || (!picked() && !hasAnswered)
        isFirst = false
        // A chat that has no runs yet leaves the shown topics as they are.
        if (isWanted && history().some(({ chatId, runs }) => chatId === id && runs.length > 0)) pick({ chat: id })
      },
    ),
  )

  return {
    ...shown,
    ...{ workspace, chat, setChat, tab, setTab },
    ...{ showChat, begin, isMethodOpen },
    chats: {
      workspace,
      begin: (request: ResearchRequest) => bridge.invoke("research:task", workspace, request),
    },
    openMethod: () => setIsMethodOpen(true),
    closeMethod: () => setIsMethodOpen(false),
    facts: facts.value,
    saved: () => saved.value() ?? [],
    // One failure shows at a time, that of the facts first.
    failure: () => facts.failure() ?? saved.failure(),
    isChatShown: () => chatShown() === "on",
    hideChat: () => setChatShown("off"),
    isBusy: () => chat()?.running() ?? false,
    showLatest: () => pick(null),

    openEntry({ chatId, runs }: HistoryEntry): void {
      // An entry without a chat must have at least one run.
      pick(chatId ? { chat: chatId } : { run: runs[0]! })
      setTab("topics")
      if (chatId) showChat(chatId)
    },

    /** The topic that is looked at closely, wherever it is listed now. */
    detail: () => {
      // Gives undefined when nothing is open, and also when the topic is no longer in the shown
      // runs or the saved list.
      const at = detail()
      const topic = findTopic(at)
      return at && topic ? { run: at.run, topic } : undefined
    },
    openDetail: (run: string, topic: Topic) => setDetail({ run, topic: topic.id }),
    closeDetail: () => setDetail(null),

    toggleSaved: (run: string, topic: Topic) => act(run, topic, topic.state === "saved" ? "unsave" : "save"),
    toggleDismissed: (run: string, topic: Topic) =>
      act(run, topic, topic.state === "dismissed" ? "restore" : "dismiss"),

    /** Leads to the topic's project, or has one made. */
    startProject(run: string, topic: Topic): void {
      // Both are needed: a started topic without a project id goes on to the making of a new
      // project.
      if (topic.state === "started" && topic.projectId) {
        void openProject(topic.projectId)
        return
      }
      newProjectFromTopic({
        ...{ workspace, run, topic },
        // Runs when the project has been made. The topic is marked as started here, from the copy
        // this call was given, before the readings are fetched again.
        done({ projectId, name }) {
          changed(run, { ...topic, state: "started", projectId })
          notify(`Started ${name}, with the research in its brief.md.`)
        },
      })
    },
  }
}

/** What a reading brought last; when one fails, that stays. */
function createReading<Value>(read: () => Promise<Value>) {
  const [failure, setFailure] = createSignal<string>()
  // The fetcher never throws: a failure is put in its own signal and the former value is returned.
  // A rejected resource would throw when `latest` is read and take the shown topics with it.
  const [value, { refetch }] = createResource<Value | undefined>(async (_, { value }) => {
    try {
      const now = await read()
      setFailure(undefined)
      return now
    } catch (error) {
      setFailure(errText(error))
      return value
    }
  })
  return { value: () => value.latest, failure, reread: () => void refetch() }
}
