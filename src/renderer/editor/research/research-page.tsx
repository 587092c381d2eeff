/*
 * Lays out the research page of the open workspace: a head with the actions, a column with notices
 * and tabs, and the chat beside it. ResearchPage creates one research object for each workspace,
 * and the components below share it in place of state of their own. Buttons in the head, the
 * notices and the empty chat all start work through its begin, and isBusy then disables Find
 * Topics. The method panel and the topic detail lie on top while the research object says they are
 * open.
 */
import { createMemo, Show } from "solid-js"
import { AgentChat } from "../chat/agent-chat"
import { currentWorkspace, openWorkspaceSettings } from "../dashboard/workspaces/workspaces"
import { chatWidth, setChatWidth } from "../layout/shell"
import { SASH } from "../layout/widths"
import { setRoute } from "../project/route"
import { Button, IconButton } from "../ui/buttons/button"
import { type Tab, Tabs } from "../ui/buttons/tabs"
import { Sash } from "../ui/sash"
import { Callout } from "./callout"
import { ChatWelcome } from "./chat-welcome"
import { HistoryTab } from "./history-tab"
import { MethodPanel } from "./method/method-panel"
import { createResearch, type Research, type ResearchTab } from "./research"
import styles from "./research-page.module.css"
import { SavedTab } from "./saved-tab"
import { TopicDetail } from "./topics/topic-detail"
import { TopicsTab } from "./topics-tab"

/** What the open workspace's next films could be about, and the chat in which an agent looks for more. */
export function ResearchPage() {
  // Only the id is followed. A change that keeps it, such as a new name, does not rebuild the
  // page.
  const workspace = createMemo(() => currentWorkspace()?.id)
  // Being keyed, the Show throws the page away and builds a new one when the id changes. The
  // components below rely on that when they take research out of their props just once.
  return (
    <Show when={workspace()} keyed>
      {(id) => <WorkspaceResearch research={createResearch(id)} />}
    </Show>
  )
}

function WorkspaceResearch(props: { research: Research }) {
  // Solid passes a call in a prop as a getter, so each reading of props.research would run
  // createResearch again. It is read this one time, and the variable is what goes on to the
  // children.
  const { research } = props
  const { workspace, facts, isChatShown } = research
  // The notices stand above the content and do not replace it, so the tabs remain usable after a
  // failure. The sash and the chat share chatWidth: dragging sets it, and the style of the aside
  // follows. The sash goes away with the chat, while the aside is merely hidden.
  return (
    <main class={styles.page} aria-label="Research">
      <div class={styles.column}>
        <Head research={research} />
        <div class={styles.content}>
          <Show when={research.failure()}>
            {(why) => (
              <Callout icon="error" isAlert title="The research could not be read">
                {why()}
              </Callout>
            )}
          </Show>
          <Show when={facts()?.identityEmpty}>
            <Callout
              icon="sparkle"
              title={`Tell Pelmor who ${facts()!.workspace.name} is`}
              actions={
                <>
                  <Button kind="primary" onClick={() => research.begin("setup", true)}>
                    Set Up with Agent
                  </Button>
                  <Button onClick={() => openWorkspaceSettings(workspace)}>Edit by Hand</Button>
                </>
              }
            >
              Topics fit the channel's niche, audience and voice, which workspace.md describes. Set it up with the
              agent: it asks a few questions, looks at your channel and writes the file. Find Topics also starts with
              those questions while it is empty.
            </Callout>
          </Show>
          <Content research={research} />
        </div>
      </div>
      <Show when={isChatShown()}>
        <Sash
          axis="x"
          label="Width of the research chat"
          isBehind
          size={chatWidth()}
          {...SASH.chat}
          onResize={setChatWidth}
        />
      </Show>
      {/* It stays built while it is hidden: an agent may be at work, or a message half written. */}
      <aside
        class={styles.chat}
        aria-label="Research chat"
        hidden={!isChatShown()}
        style={{ width: `${chatWidth()}px` }}
      >
        <header>
          <h2>Research chat</h2>
          <IconButton icon="close" iconSize={14} label="Hide the research chat" onClick={research.hideChat} />
        </header>
        <AgentChat research={research.chats} api={research.setChat} empty={<ChatWelcome research={research} />} />
      </aside>
      <Show when={research.isMethodOpen()}>
        <MethodPanel workspace={workspace} isAgentAtWork={research.isBusy()} onClose={research.closeMethod} />
      </Show>
      <Show when={research.detail()}>{(shown) => <TopicDetail research={research} {...shown()} />}</Show>
    </main>
  )
}

/**
 * Draws the row of actions over the page. Only Find Topics is disabled during a run; the method
 * and the chat can be opened and closed while the agent works.
 */
function Head(props: { research: Research }) {
  const { research } = props
  // Both are functions that the markup calls, so labels, tips and the pressed state follow the
  // research without a rebuild.
  const { isChatShown, isBusy } = research
  return (
    <header class={styles.head}>
      <IconButton icon="chevronLeft" label="Back to Projects" onClick={() => setRoute({ name: "projects" })} />
      <h1>
        Research <small>{research.facts()?.workspace.name}</small>
      </h1>
      <Button
        kind="quiet"
        icon="settings"
        tip="How the research works for this workspace: research.md"
        onClick={research.openMethod}
      >
        Method
      </Button>
      <Button
        kind="quiet"
        icon="chat"
        aria-pressed={isChatShown()}
        tip={isChatShown() ? "Hide the research chat" : "Show the research chat"}
        onClick={() => (isChatShown() ? research.hideChat() : research.showChat())}
      >
        Chat
      </Button>
      <Button
        kind="primary"
        disabled={isBusy()}
        tip={isBusy() ? "The agent is working in the chat" : "Research topics in the chat beside this page"}
        onClick={() => research.begin("research")}
      >
        {isBusy() ? "Researching…" : "Find Topics"}
      </Button>
    </header>
  )
}

/**
 * Shows the chosen tab, with the bar of tabs above it once there is something to choose from. The
 * choice itself lives in research, so this component can be rebuilt without losing it.
 */
function Content(props: { research: Research }) {
  const { research } = props
  const { tab, setTab, saved, history, facts } = research
  // The array is built once, so whatever changes in it has to be read through a getter.
  const tabs: readonly Tab<ResearchTab>[] = [
    { id: "topics", label: "Topics" },
    {
      id: "saved",
      label: "Saved",
      // Read by Tabs at the time it draws, which keeps the count up to date. A plain
      // saved().length would stay at the number it had when the array was built.
      get count() {
        return saved().length
      },
    },
    {
      id: "history",
      label: "History",
      // Counts entries and not runs: a chat with two sets of topics adds one.
      get count() {
        return history().length
      },
    },
  ]
  // Without facts the bar stays away, even if something is saved. After that one entry in any of
  // the three lists is enough: no runs and one saved topic still bring up the bar.
  const hasAny = () => facts() && (facts()!.runs.length > 0 || saved().length > 0 || history().length > 0)
  // A tab is built when it is chosen and dropped when another is. Whatever has to survive the
  // switch belongs in research and not in the tab.
  return (
    <>
      <Show when={hasAny()}>
        <Tabs label="Topics" tabs={tabs} chosen={tab()} onChoose={setTab} />
      </Show>
      <Show when={tab() === "topics"}>
        <TopicsTab research={research} />
      </Show>
      <Show when={tab() === "saved"}>
        <SavedTab research={research} />
      </Show>
      <Show when={tab() === "history"}>
        <HistoryTab research={research} />
      </Show>
    </>
  )
}
