import { Show } from "solid-js"
import { installLine, SUGGESTED_AGENT } from "../../../shared/terminal/agents"
import { bridge } from "../../host/bridge"
import { cliAgents } from "../chat/welcome/cli-agents"
import { Button } from "../ui/buttons/button"
import { Icon } from "../ui/icon"
import { attempt } from "../ui/toast"
import styles from "./install-offer.module.css"
import { shellKind } from "./shells"
import { installAgent } from "./start-agent"
import type { Terminal } from "./terminal"

/** Offers an agent to who has none. */
export function InstallOffer(props: { terminal: Terminal }) {
  const missing = () => cliAgents()?.filter(({ installed }) => !installed) ?? []
  const offered = () => missing().find(({ target }) => target === SUGGESTED_AGENT) ?? missing()[0]
  return (
    <Show when={offered()}>
      {(agent) => {
        const line = () => installLine(agent(), bridge.platform, shellKind())
        return (
          <div class={styles.offer}>
            <p>
              <b>Pelmor edits through a coding agent on this machine.</b> None is installed yet. {agent().label} is free
              to start and works with free models.
            </p>
            <code data-tip={line()}>{line()}</code>
            <div>
              <Button onClick={() => installAgent(props.terminal, agent())}>Install {agent().label}</Button>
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
