/*
 * Lists the AI agents that can be connected, followed by the review setting and the setup for
 * other agents. The list and each connection state come from one answer of the bridge, which is
 * fetched again after a connection is made. Each agent's row only displays that answer and calls
 * back to connect.
 */
import { For } from "solid-js"
import { bridge } from "../../../host/bridge"
import { Setting, SettingControls, SettingNote } from "../../commands/settings/setting"
import { Button } from "../../ui/buttons/button"
import { attempt, notify } from "../../ui/toast"
import { createAnswer } from "../answer"
import { type Integrations, ManualSetup, OtherAgents } from "./manual-setup"
import { ReviewSetting } from "./review"

/** Who may edit projects from outside the window, and who looks at what they edited. */
export function AgentSettings() {
  // The rows read `latest`, which keeps the former answer during a new fetch, so they don't vanish
  // while it runs.
  const [known, { refetch }] = createAnswer(() => bridge.invoke("app:integrations"))
  // The same call serves connecting and reconnecting. Its answer is the text to notify with, and
  // the refetch then updates the row; if the installation fails, neither happens.
  const connect = (target: string) =>
    attempt(async () => {
      notify(await bridge.invoke("app:install-integration", target))
      await refetch()
    })
  return (
    <>
      <For each={Object.keys(known.latest?.installed ?? {})}>
        {(target) => <AgentSetting target={target} known={known.latest!} connect={() => connect(target)} />}
      </For>
      <ReviewSetting />
      <OtherAgents known={known.latest} />
    </>
  )
}

/**
 * An agent without a label is shown by its target name. The manual setup gets undefined when no
 * entry matches the target.
 */
function AgentSetting(props: { target: string; known: Integrations; connect: () => void }) {
  const isConnected = () => props.known.installed[props.target]
  return (
    <Setting title={props.known.labels[props.target] ?? props.target} words="connect mcp install agent ai">
      <p>
        Let this AI agent edit your projects in Pelmor. Connecting gives it Pelmor's tools and skills, and it opens
        Pelmor when it needs to.
      </p>
      <SettingControls>
        <Button onClick={() => props.connect()}>{isConnected() ? "Reconnect" : "Connect"}</Button>
        <SettingNote state={isConnected() ? "good" : undefined}>
          {isConnected() ? "Connected" : "Not connected"}
        </SettingNote>
      </SettingControls>
      <ManualSetup entry={props.known.manual.find(({ target }) => target === props.target)} />
    </Setting>
  )
}
