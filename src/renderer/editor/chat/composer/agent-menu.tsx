import { createEffect, createSignal, Show } from "solid-js"
import type { HarnessInfo } from "../../../../shared/chat/harness-info"
import { Button } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import type { MenuEntry } from "../../ui/menu/entries"
import { Popup } from "../../ui/menu/popup"
import { Said } from "../../ui/notices/said"
import type { ChatSession } from "../session/chat-session"
import { cliAgents, recheckAgents } from "../welcome/cli-agents"
import { askInstall } from "../welcome/install-offer"
import styles from "./composer.module.css"

/** Why an agent can't answer. */
function troubleOf(agent: HarnessInfo | undefined): HarnessInfo["status"] | undefined {
  // An agent that is still being checked is not in trouble, so no warning flashes up during a
  // check.
  return agent && ["not-installed", "signed-out", "error"].includes(agent.status) ? agent.status : undefined
}

function hintOf({ status, version }: HarnessInfo): string | undefined {
  // A status without an entry here falls back to the agent's version, which may be undefined and
  // then leaves no hint.
  const states: Partial<Record<HarnessInfo["status"], string>> = {
    "not-installed": "Not installed",
    "signed-out": "Signed out",
    error: "Error",
    checking: "Checking…",
  }
  return states[status] ?? version
}

/** Who answers. */
export function AgentMenu(props: { session: ChatSession }) {
  const { harnesses, harness, label, current, probing, pickHarness, recheck } = props.session
  const [isOpen, setOpen] = createSignal(false)
  const tip = () => {
    const account = current()?.account
    return account ? `${label()}, signed in as ${account}` : "Which agent answers"
  }
  let button!: HTMLButtonElement

  // Built anew from the session at each change, so hints and check marks follow a re-check while
  // the menu is open. An agent that isn't installed is listed but can't be picked; one that is
  // signed out can.
  const items = (): MenuEntry[] => [
    ...harnesses().map((agent) => ({
      label: agent.label,
      hint: hintOf(agent),
      checked: agent.id === harness(),
      disabled: agent.status === "not-installed",
      run: () => void pickHarness(agent.id),
    })),
    { separator: true },
    { label: probing() ? "Checking agents…" : "Re-check agents", disabled: probing(), run: () => void recheck() },
  ]

  // Called when the menu opens and not before, as the button has to be in the page for its place
  // to be measured. The menu stands above the button, with a gap of 2 pixels.
  function list() {
    const { left, top } = button.getBoundingClientRect()
    return (
      <Popup
        items={items()}
        label="Agents"
        x={left}
        y={top - 2}
        above
        minWidth={220}
        owner={button}
        onClose={() => setOpen(false)}
      />
    )
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        class={styles.agent}
        aria-haspopup="menu"
        aria-expanded={isOpen()}
        data-trouble={troubleOf(current())}
        data-tip={tip()}
        onClick={() => setOpen(!isOpen())}
      >
        <span>{label()}</span>
        <Icon name="chevronDown" size={13} />
      </button>
      <Show when={isOpen()}>{list()}</Show>
    </>
  )
}

/** From an agent that isn't there to one that can be. */
function Way(props: { session: ChatSession }) {
  const { current, standIn, pickHarness } = props.session
  const missing = () =>
    current()?.status === "not-installed" && !standIn()
      ? cliAgents()?.find(({ target }) => target === current()!.id)
      : undefined
  // The list of agents to install is fetched only once it is needed: when the current agent is
  // missing and no list is there yet.
  createEffect(() => current()?.status === "not-installed" && !cliAgents() && void recheckAgents())
  return (
    <>
      <Show when={standIn()}>
        {(agent) => (
          <Button kind="link" onClick={() => pickHarness(agent().id)}>
            Use {agent().label}
          </Button>
        )}
      </Show>
      <Show when={missing()}>
        {(agent) => (
          <Button kind="link" onClick={() => askInstall(agent())}>
            Install {agent().label}
          </Button>
        )}
      </Show>
    </>
  )
}

/** What there is to know of the agent before a message goes to it. */
export function AgentNote(props: { session: ChatSession }) {
  // The first that applies is shown: not installed, other trouble, a gap that the session names,
  // then the notice for new support or the agent's own detail. An unverified agent with a gap thus
  // shows the gap. With none of these there is no note at all.
  const note = () => {
    const agent = props.session.current()
    if (!agent) return undefined
    const { label, status, detail, unverified } = agent
    const trouble = troubleOf(agent)
    // This comes before the other troubles because its text is fixed and names the steps to take,
    // where theirs prefers the agent's own detail.
    if (status === "not-installed") {
      return { trouble, text: `${label} is not installed. Install it, or pick another agent, then re-check.` }
    }
    if (trouble) return { trouble, text: detail || `${label} is not ready.` }
    const gap = props.session.gap()
    if (gap) return { trouble, text: gap }
    const text = unverified ? `${label} support is new; if it misbehaves, try another agent.` : detail
    return text ? { trouble, text } : undefined
  }
  return (
    <Show when={note()}>
      {(shown) => (
        <p class={styles.note} data-trouble={shown().trouble}>
          <Icon name={shown().trouble ? "warning" : "info"} size={13} />
          <span>
            <Said text={shown().text} /> <Way session={props.session} />
          </span>
        </p>
      )}
    </Show>
  )
}
