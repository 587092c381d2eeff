/*
 * Proposes one agent that is not installed yet, with the line that would install it. The choice
 * follows from the shared agent list, which is looked up on mount if nobody did so before.
 * Pressing Install runs nothing here: it puts the agent into the installAsked signal, for whoever
 * reads that to act on.
 */
import { createSignal, onMount, Show } from "solid-js"
import { installLine, SUGGESTED_AGENT, type TerminalAgent } from "../../../../shared/terminal/agents"
import { bridge } from "../../../host/bridge"
import { Button } from "../../ui/buttons/button"
import { Icon } from "../../ui/icon"
import { attempt } from "../../ui/toast"
import { cliAgents, recheckAgents } from "./cli-agents"
import styles from "./install-offer.module.css"
import { shellKind } from "./shells"

/** The agent that somebody wants installed. Whoever has a terminal for it takes it from here. */
export const [installAsked, askInstall] = createSignal<TerminalAgent | null>(null)

/** Offers an agent to who has none. */
export function InstallOffer() {
  // Before the lookup is done the list is undefined, which counts as nothing missing, so no offer
  // shows.
  const missing = () => cliAgents()?.filter(({ installed }) => !installed) ?? []
  // The suggested agent wins if it is among the missing ones, otherwise the first missing one is
  // taken.
  const offered = () => missing().find(({ target }) => target === SUGGESTED_AGENT) ?? missing()[0]
  // Only an undefined list starts a lookup; an empty one is already an answer.
  onMount(() => cliAgents() ?? void recheckAgents())
  return (
    <Show when={offered()}>
      {(agent) => {
        // A function, so the line follows when the shell choice arrives or changes.
        const line = () => installLine(agent(), bridge.platform, shellKind())
        return (
          <div class={styles.offer}>
            <p>
              <b>Pelmor edits through a coding agent on this machine.</b> None is installed yet. {agent().label} is free
              to start and works with free models.
            </p>
            <code data-tip={line()}>{line()}</code>
            <div>
              <Button onClick={() => askInstall(agent())}>Install {agent().label}</Button>
              <Button kind="link" onClick={() => attempt(() => bridge.invoke("app:open-external", agent().site))}>
                About {agent().label} <Icon name="linkExternal" size={12} />
              </Button>
            </div>
          </div>
        )
      }}
    </Show>
  )
}
