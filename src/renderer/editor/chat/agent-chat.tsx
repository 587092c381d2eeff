/*
 * Puts the chat panel together: one session and one draft are made here and shared by the head,
 * the transcript, the composer and the announcer. A message goes from the draft through the
 * session, and the transcript shows what comes of it. Whether earlier chats stand beside the chat
 * or in a popup depends on the measured width. Effects bring in what happens elsewhere: another
 * chat asked for, a proposed request, a change of workspace, or the panel coming back to the
 * front.
 */
import {
  type Accessor,
  createEffect,
  createMemo,
  createResource,
  createSignal,
  type JSX,
  on,
  Show,
  untrack,
} from "solid-js"
import type { PublicChat, ResearchTask } from "../../../shared/chat/chat"
import { bridge } from "../../host/bridge"
import { historyPanel, setHistoryPanel } from "../layout/shell"
import { project } from "../project/route"
import { IconButton } from "../ui/buttons/button"
import { createElementSize } from "../ui/element-size"
import { keepKeys } from "../ui/keep-keys"
import styles from "./agent-chat.module.css"
import { Announcer } from "./announcer"
import { ChatHead } from "./chat-head"
import { Composer, researchIdle } from "./composer/composer"
import { createFileDrop } from "./composer/drop-files"
import { History } from "./history/history"
import { type AgentRequest, agentRequest, takeRequest } from "./session/agent-request"
import { type ChatSession, createChatSession, type ResearchChats } from "./session/chat-session"
import { createDraft } from "./session/draft"
import { chatAsked, takeChatAsked } from "./session/waiting-chats"
import { Transcript } from "./transcript/transcript"
import { userHistory } from "./transcript/turns"
import { type ChatView, ChatViewContext, createOpenSet } from "./view/chat-view"
import { createEditorView } from "./view/editor-view"
import { filmLinks } from "./view/film-links"
import type { TerminalHelp } from "./welcome/terminal-note"
import { EXAMPLES, Welcome } from "./welcome/welcome"
import type { ErrorAction } from "./wording/explain-error"

/** The narrowest panel that has room for earlier chats beside the one on show. */
const WIDE_MIN = 720

/** What the Research page asks of its chat. */
export interface ResearchChatApi {
  /** True when the brief went out. */
  startTask(kind: ResearchTask, fresh?: boolean): Promise<boolean>
  /**
   * Null stands for a new chat, as the New chat button passes it too.
   */
  open(id: string | null): void
  running: Accessor<boolean>
  chatId: Accessor<string | null>
  chats: Accessor<readonly PublicChat[]>
  blocker: Accessor<string | null>
  /** No agent program is installed. */
  hasNone(): boolean
}

interface AgentChatProps {
  /** Only this project's chats show. Without one, all do. */
  projectId?: string
  openFile?: (path: string) => void
  /** It may fill the window. */
  wide?: boolean
  /** False while something else stands in its place. Whoever comes back to it means to write. */
  isInFront?: boolean
  /** Only this workspace's research chats show. */
  research?: ResearchChats
  /** What an empty chat shows in place of its welcome. */
  empty?: JSX.Element
  /** Hears once of what the chat can be asked. */
  api?: (api: ResearchChatApi) => void
  terminal?: TerminalHelp
}

/** A chat with an agent that edits films. */
export function AgentChat(props: AgentChatProps) {
  const view = createEditorView(() => props.projectId)
  const { editor } = view
  const session = createChatSession({
    projectId: props.projectId,
    get research() {
      return props.research
    },
    // Read without tracking, so that asking whether the film plays never makes the asker run again
    // with each start and stop.
    isPlaying: () => untrack(() => project()?.playhead.playing() ?? false),
    viewer: view.viewer,
  })
  // The draft goes by workspace or project and not by chat, so what is half written stays when
  // another chat is opened.
  const draft = createDraft(() =>
    props.research ? `research:${props.research.workspace}` : (props.projectId ?? "chats"),
  )
  const { clear: closeRows, ...rows } = createOpenSet()
  const [isHistoryOpen, setHistoryOpen] = createSignal(false)
  const [isFollowing, setFollowing] = createSignal(true)
  const [isScrolled, setScrolled] = createSignal(false)
  // A count and not a flag, so that each message sent is a change that the transcript can react
  // to.
  const [sent, setSent] = createSignal(0)
  let panel!: HTMLElement
  let field!: HTMLTextAreaElement
  const size = createElementSize(() => panel)
  // A width of 0 means that the panel is not measured or not laid out, so the last answer stands
  // and the layout doesn't flip. Otherwise a panel that may be wide is so from 720 on: 719 gives
  // the popup, 720 the room for a side list.
  const isWide = createMemo<boolean>(
    (last) => (size().width === 0 ? last : props.wide === true && size().width >= WIDE_MIN),
    false,
  )
  const hasSide = () => isWide() && historyPanel()
  // The source is a new object at each change of workspace or project, so the lookup runs again
  // for either, and also when both are undefined. A research workspace is used as it is; a failed
  // lookup gives undefined and no error.
  const [workspace] = createResource(
    () => ({ workspace: props.research?.workspace, project: props.projectId }),
    async ({ workspace, project }) =>
      workspace ?? (await bridge.invoke("workspace:of", project).catch(() => undefined))?.id,
  )

  // The page may still be at work on what hid or moved the field.
  const focusField = () => queueMicrotask(() => field.focus())
  const files = createFileDrop(draft, focusField)
  const chatView: ChatView = {
    ...rows,
    ...filmLinks(editor, session, props.projectId !== undefined),
    session,
    openFile: props.openFile,
    // Following stops first, so that the transcript doesn't go to its end while somebody reads the
    // opened row. The scroll waits a frame, as the row has its new height only then.
    onExpand(row) {
      setFollowing(false)
      if (row) requestAnimationFrame(() => row.scrollIntoView({ block: "nearest" }))
    },
    editAgain(message) {
      draft.putBack(message)
      focusField()
    },
    focusField,
  }

  function newChat(): void {
    session.open(null)
    setHistoryOpen(false)
    focusField()
  }

  function tryOut(prompt: string): void {
    // An example that was picked and not changed makes way for the next one. Words of the person's
    // own are not cleared here.
    if (EXAMPLES.includes(draft.text())) draft.clear()
    draft.putBack({ text: prompt })
    focusField()
  }

  function act(action: ErrorAction): void {
    // The record has to name every ErrorAction, so a new kind of action doesn't compile until it
    // is handled here.
    const actions: Readonly<Record<ErrorAction, () => unknown>> = {
      retry: session.retry,
      continue: () => session.send({ text: "Continue", attachments: [] }),
      recheck: session.recheck,
      "new-chat": newChat,
    }
    void actions[action]()
  }

  // Rows opened in one chat don't stay open in the next.
  createEffect(on(session.chatId, closeRows))
  // Deferred, so that the panel doesn't take the focus when it first appears, only when it comes
  // back to the front.
  createEffect(
    on(
      () => props.isInFront,
      (isInFront) => isInFront && focusField(),
      { defer: true },
    ),
  )
  // Once the panel is wide the popup is closed for good, so it doesn't spring open when the panel
  // gets narrow again.
  createEffect(() => isWide() && setHistoryOpen(false))
  // Only a change of workspace resets the session; the first run is skipped.
  createEffect(on(() => props.research?.workspace, session.reset, { defer: true }))
  followChatAsked(session)
  // Without a project or its editor there is no id to match, so a request waits until the editor
  // is there.
  followRequests(
    () => props.projectId && editor()?.id,
    (request) => {
      // The request becomes the draft of a new chat and isn't sent: that is left to the person.
      newChat()
      draft.putBack(request)
    },
  )

  // Called once, while the component is set up. Later changes reach the page through the accessors
  // in it.
  props.api?.({ ...session })

  return (
    <ChatViewContext.Provider value={chatView}>
      <section
        ref={panel}
        class={styles.panel}
        aria-label="Agent chat"
        on:mousedown={keepKeys}
        on:dragover={files.over}
        on:dragleave={files.leave}
        on:drop={files.drop}
      >
        <Show when={hasSide()}>
          <Side session={session} newChat={newChat} />
        </Show>
        <div class={styles.chat}>
          <ChatHead
            session={session}
            isWide={isWide()}
            hasSide={hasSide()}
            isScrolled={isScrolled()}
            isHistoryOpen={isHistoryOpen()}
            setHistoryOpen={setHistoryOpen}
            newChat={newChat}
          />
          <Transcript
            empty={props.empty ?? <Welcome tryOut={tryOut} terminal={props.terminal} />}
            act={act}
            sent={sent()}
            isFollowing={isFollowing}
            setFollowing={setFollowing}
            onScrolled={setScrolled}
          />
          <Composer
            session={session}
            draft={draft}
            chips={view.chips()}
            left={view.left()}
            onToggleChip={view.toggleChip}
            history={() => userHistory(session.items())}
            workspace={workspace.latest}
            project={props.projectId}
            onSent={() => setSent(sent() + 1)}
            isDragging={files.isOver()}
            idle={props.research && researchIdle}
            ref={(element) => {
              field = element
            }}
          />
        </div>
        <Announcer session={session} />
      </section>
    </ChatViewContext.Provider>
  )
}

/** Earlier chats, beside the one on show. */
function Side(props: { session: ChatSession; newChat: () => void }) {
  return (
    <aside class={styles.side} aria-label="Chats">
      <header>
        <h2>Chats</h2>
        <IconButton icon="plus" label="New chat" onClick={props.newChat} />
        <IconButton icon="sidebarLeft" label="Hide chat history" onClick={() => setHistoryPanel(false)} />
      </header>
      <History session={props.session} />
    </aside>
  )
}

/** Opens the chat that somebody wants to see, once it is among those that are listed here. */
function followChatAsked(session: ChatSession): void {
  // This runs again when the list of chats changes, so an asked chat that isn't listed yet is kept
  // and opened as soon as it appears. It is taken before it is opened, so that it opens once and a
  // later change of the list doesn't bring it back.
  createEffect(() => {
    const asked = chatAsked()
    if (!asked || !session.chats().some(({ id }) => id === asked)) return
    takeChatAsked()
    session.open(asked)
  })
}

/** Takes what other parts of the editor propose to ask a project's agent. */
function followRequests(projectId: () => string | undefined, take: (request: AgentRequest) => void): void {
  // A request for another project is left alone, for the chat that it belongs to.
  createEffect(() => {
    const request = agentRequest()
    if (!request || request.projectId !== projectId()) return
    // What take reads, such as the draft's text, must not become a reason to run this effect
    // again.
    untrack(() => take(request))
    takeRequest(request)
  })
}
