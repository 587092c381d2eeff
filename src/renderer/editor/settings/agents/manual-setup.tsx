/*
 * Shows a person the steps, the file and the snippet for connecting an agent without its Connect
 * button. ManualSetup folds them away under one agent's entry, while OtherAgents lets a person
 * pick among the entries and adds a message to paste into the agent's chat. Both hand the entry to
 * Steps, so the instructions read the same in either place. The data comes in through props, and
 * the sole state kept here is which agent is picked.
 */
import { createSignal, Show } from "solid-js"
import type { Answered } from "../../../../main/ipc/channels"
import { Setting, SettingControls, SettingNote } from "../../commands/settings/setting"
import { Icon } from "../../ui/icon"
import { Select } from "../../ui/menu/select"
import styles from "./agents.module.css"
import { CopyBlock } from "./copy-block"

// What a person does by hand to connect an agent: exactly what its Connect button would write.

export type Integrations = Answered<"app:integrations">

/**
 * One element of the answer's list, so its fields follow the channel's type and need no second
 * definition.
 */
type ManualEntry = Integrations["manual"][number]

/**
 * Renders nothing without an entry. Show is not keyed, so a new entry updates the text in place
 * and an opened details stays open.
 */
export const ManualSetup = (props: { entry?: ManualEntry }) => (
  <Show when={props.entry}>
    {(entry) => (
      <details class={styles.manual}>
        <summary>
          <Icon name="chevronRight" size={12} />
          Set Up Manually
        </summary>
        <Steps entry={entry()} />
      </details>
    )}
  </Show>
)

/**
 * The command is optional. With one, the terminal comes first and the file edit is the second way;
 * without one, the file edit stands alone.
 */
const Steps = (props: { entry: ManualEntry }) => (
  <div class={styles.steps}>
    <Show when={props.entry.command}>
      {(command) => (
        <>
          <p>Run this in a terminal:</p>
          <CopyBlock label="Terminal" text={command()} />
          <p>Or add the entry to its config by hand.</p>
        </>
      )}
    </Show>
    <p>
      Add this to <code>{props.entry.file}</code>, keeping what is already there, then restart {props.entry.label}.
    </p>
    <CopyBlock label={formatName(props.entry)} text={props.entry.snippet} />
  </div>
)

/**
 * The format "toml" gives TOML, and whatever else comes reads as JSON.
 */
const formatName = ({ format }: ManualEntry) => (format === "toml" ? "TOML" : "JSON")

/** For every agent that Pelmor doesn't connect by itself. */
export function OtherAgents(props: { known?: Integrations }) {
  const [picked, setPicked] = createSignal<string>()
  // Empty until the answer is there, so the menu has no choices and no steps show.
  const entries = () => props.known?.manual ?? []
  // The entry "other" belongs to no single agent: it is shown by itself and left out of the menu.
  // With nothing picked, target is undefined and no entry matches.
  const entry = (target?: string) => entries().find((entry) => entry.target === target)
  return (
    <Setting
      title="Other Agents"
      words="mcp server url http terminal client manual config json copy paste prompt antigravity copilot"
    >
      <p>
        Any other AI app that supports MCP can use Pelmor too. It runs Pelmor's command, which signs in to the app
        itself, so it needs no key.
      </p>
      <Show when={props.known?.shimExists === false}>
        <p>
          <SettingNote state="warning">
            The pelmor command these use is not on this computer yet. Restart Pelmor, or press Connect for any agent
            above, to make it.
          </SettingNote>
        </p>
      </Show>
      <div class={styles.steps}>
        <p>Paste this into the agent's chat, and it adds Pelmor to its own settings:</p>
        <CopyBlock label="Message for your agent" text={props.known?.agentPrompt ?? ""} />
        <Show when={entry("other")}>
          {(other) => (
            <>
              <p>Or add this server to its MCP settings by hand, then restart it:</p>
              <CopyBlock label="JSON" text={other().snippet} />
            </>
          )}
        </Show>
        <SettingControls>
          <SettingNote>Steps for</SettingNote>
          <Select
            title="Agent"
            placeholder="Choose an agent"
            value={picked()}
            options={entries()
              .filter(({ target }) => target !== "other")
              .map(({ target, label }) => ({ value: target, label }))}
            onChange={setPicked}
          />
        </SettingControls>
        <Show when={entry(picked())}>{(entry) => <Steps entry={entry()} />}</Show>
        <p>
          From a terminal, <code>{props.known?.shim} install all</code> connects every agent Pelmor knows. An app that
          can only connect over HTTP uses <code>{props.known?.mcpUrl}</code> with the header{" "}
          <code>{"Authorization: Bearer <key>"}</code>, the key being in <code>{props.known?.mcpTokenFile}</code>. Keep
          that key private, and prefer the command above: it never puts the key in a config file.
        </p>
      </div>
    </Setting>
  )
}
