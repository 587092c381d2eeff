/*
 * Draws the tab that shows topics, choosing between an entry of the research history and an
 * introduction for a workspace without runs. An entry may hold several runs, and each becomes a
 * set with its own heading, notices and cards. Whether dismissed topics show is held once for the
 * entry and passed down to its sets. The state comes from the research object, whose accessors are
 * called where they are needed so that the view follows them.
 */
import { createSignal, For, Index, Match, Show, Switch } from "solid-js"
import { counted } from "../../../shared/numbers"
import { SOURCE_SWITCHES } from "../../../shared/research/method"
import type { ResearchRun } from "../../../shared/research/run"
import { Button } from "../ui/buttons/button"
import { Icon } from "../ui/icon"
import { Callout } from "./callout"
import type { Research } from "./research"
import { TopicCards } from "./topics/topic-cards"
import styles from "./topics-tab.module.css"
import { runDate, SOURCE_ICONS, sourceLabel, took } from "./wording"

/** The topics of one research chat, or how the first ones come about. */
export function TopicsTab(props: { research: Research }) {
  // Taken out of the props once, so this view stays with the research object it was made with;
  // only the accessors inside it are reactive.
  const { research } = props
  // While the facts are still loading and there is no entry, neither case below matches and the
  // tab stays empty. The introduction needs a known, empty list of runs.
  const { facts, entry } = research
  return (
    <Switch>
      <Match when={entry()}>
        <Entry research={research} />
      </Match>
      <Match when={facts()?.runs.length === 0}>
        <FirstTopics research={research} />
      </Match>
    </Switch>
  )
}

/**
 * Drawn only while there is an entry, which is what the `entry()!` below relies on.
 */
function Entry(props: { research: Research }) {
  const { research } = props
  const { entry, latest, picked, runs, opening, isBusy } = research
  // One switch for all sets of the entry.
  const [hasDismissed, setHasDismissed] = createSignal(false)
  // The notice explains why older topics show by default. Once the person has picked something it
  // would no longer fit, so it is left out.
  const unfinished = () => (picked() ? undefined : opening().unfinished)
  // Counts over all loaded runs, whether or not the dismissed topics show, so the toggle stays to
  // hide them again.
  const dismissed = () => runs().flatMap(({ topics }) => topics.filter(({ state }) => state === "dismissed")).length
  // The parts of the line above the topics. A single run of 294 000 ms gives its date, its label
  // and "5 min"; two runs give the entry's date and "2 sets" with the number of topics.
  const about = () => {
    const [run, ...others] = runs()
    // Runs are loaded after the entry is known, and a chat may have none, so the entry's own date
    // stands in.
    if (!run) return [runDate(entry()!.at)]
    if (others.length > 0) {
      return [runDate(entry()!.at), `${runs().length} sets, ${counted(entry()!.topics, "topic")}`]
    }
    // A duration of zero is left out here, and an empty label is dropped where the parts are
    // joined.
    return [runDate(run.startedAt), run.label, ...(run.durationMs > 0 ? [took(run.durationMs)] : [])]
  }
  return (
    <>
      <Show when={unfinished()}>
        {(run) => (
          <Callout
            icon={run().status === "failed" ? "error" : "info"}
            isAlert={run().status === "failed"}
            title={`The latest research ${run().status === "failed" ? "failed" : "was canceled"} (${runDate(run().startedAt)})`}
            actions={
              <Button disabled={isBusy()} onClick={() => research.begin("research")}>
                Find Topics
              </Button>
            }
          >
            {run().error ? `${run().error} ` : ""}These topics are from the research before it.
          </Callout>
        )}
      </Show>
      <div class={styles.head}>
        <span>{about().filter(Boolean).join(" · ")}</span>
        <Show when={entry()?.chatId}>
          {(chat) => (
            <Button kind="link" onClick={() => research.showChat(chat())}>
              Open Chat
            </Button>
          )}
        </Show>
        <Show when={picked() && latest() && entry() !== latest()}>
          <Button kind="link" onClick={research.showLatest}>
            Show Latest
          </Button>
        </Show>
      </div>
      <Show when={entry()?.runs.length === 0}>
        <p class={styles.none}>This chat has not handed in topics yet. Ask it in the chat, or use Find Topics.</p>
      </Show>
      <Index each={runs()}>
        {(run) => (
          <TopicSet research={research} run={run()} hasHeading={runs().length > 1} hasDismissed={hasDismissed()} />
        )}
      </Index>
      <Show when={dismissed() > 0}>
        <Button kind="link" class={styles.toggle} onClick={() => setHasDismissed(!hasDismissed())}>
          {hasDismissed() ? "Hide Dismissed" : `Show ${dismissed()} Dismissed`}
        </Button>
      </Show>
    </>
  )
}

/**
 * One run with its notices and cards. The heading is wanted only when several sets stand together,
 * since the line above already tells the date of a single one.
 */
function TopicSet(props: { research: Research; run: ResearchRun; hasHeading: boolean; hasDismissed: boolean }) {
  // The heading counts these even while dismissed topics show: with 8 topics of which 2 are
  // dismissed, it says 6.
  const kept = () => props.run.topics.filter(({ state }) => state !== "dismissed")
  const shown = () => (props.hasDismissed ? props.run.topics : kept())
  // The run's id goes with each topic, because saving, dismissing and starting a project are all
  // asked for by run and topic.
  const cards = () => shown().map((topic) => ({ run: props.run.id, topic }))
  return (
    <section class={styles.set} aria-label={`Topics from ${runDate(props.run.startedAt)}`}>
      <Show when={props.hasHeading}>
        <h2>
          {runDate(props.run.startedAt)} <small>{counted(kept().length, "topic")}</small>
        </h2>
      </Show>
      <Show when={props.run.summary}>
        <p>{props.run.summary}</p>
      </Show>
      <Show when={props.run.identityNote}>
        <p class={styles.note}>
          <Icon name="info" size={14} />
          {props.run.identityNote}
        </p>
      </Show>
      <Show when={props.run.status === "failed"}>
        <Callout icon="error" isAlert title="The research failed">
          {props.run.error || "It stopped without a reason."}
        </Callout>
      </Show>
      <Show when={props.run.status === "canceled"}>
        <Callout icon="info" title="This research was canceled">
          Nothing it found was kept.
        </Callout>
      </Show>
      <TopicCards research={props.research} cards={cards()} />
      <Show when={props.run.status === "done" && shown().length === 0}>
        <p class={styles.none}>Every topic of this set is dismissed.</p>
      </Show>
    </section>
  )
}

/**
 * Shown until the workspace has its first run. It can start the research or open the method, and
 * starting is disabled while the chat is busy.
 */
function FirstTopics(props: { research: Research }) {
  const { facts, isBusy, begin, openMethod } = props.research
  return (
    <section class={styles.first}>
      <h2>Find your next videos for {facts()?.workspace.name}</h2>
      <p>
        Find Topics starts the research in the chat beside this page. Your agent reads your channel's uploads and what
        beats its usual views, similar channels, Reddit, Hacker News, X and the web, and you watch and steer it. You get
        topics with a hook, an angle, why they fit your channel and the evidence behind them, here.
      </p>
      <ul>
        <For each={SOURCE_SWITCHES}>
          {(source) => (
            <li>
              <Icon name={SOURCE_ICONS[source]} />
              {sourceLabel(source)}
            </li>
          )}
        </For>
      </ul>
      <div>
        <Button kind="primary" disabled={isBusy()} onClick={() => begin("research")}>
          Find Topics
        </Button>
        <Button kind="link" onClick={openMethod}>
          Adjust the Method
        </Button>
      </div>
    </section>
  )
}
