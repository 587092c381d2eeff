/*
 * Lists a workspace's linked accounts and links or unlinks them through the bridge. It keeps no
 * copy of the list: the host answers each change with the whole workspace detail, which goes up
 * through `onChanged` and comes back down as `props.workspace`. Local state covers only the field,
 * the site chosen for a bare handle, and the message of the last failed link.
 */
import { createSignal, For, Show } from "solid-js"
import { bridge } from "../../../host/bridge"
import { Button, IconButton } from "../../ui/buttons/button"
import { TextBox } from "../../ui/fields/text/text-box"
import { Icon } from "../../ui/icon"
import { Select } from "../../ui/menu/select"
import { attempt, errText } from "../../ui/toast"
import { accountName, isHandle, PLATFORM_ICONS, PLATFORM_LABELS, type Platform } from "./identity"
import styles from "./workspace-settings.module.css"
import type { WorkspaceDetail } from "./workspaces"

/** Sites on which a bare name says who is meant. */
const WITH_HANDLES = (["youtube", "instagram", "tiktok"] as const).map((value) => ({
  value,
  label: PLATFORM_LABELS[value],
}))

/** The public pages that a workspace posts to. */
export function Accounts(props: { workspace: WorkspaceDetail; onChanged: (detail: WorkspaceDetail) => void }) {
  const [typed, setTyped] = createSignal("")
  // The choice outlives the menu, which shows only while the text is a bare handle.
  const [platform, setPlatform] = createSignal<Platform>("youtube")
  const [problem, setProblem] = createSignal("")

  async function link(): Promise<void> {
    const account = typed().trim()
    if (!account) return
    const site = isHandle(account) ? platform() : undefined
    try {
      props.onChanged(await bridge.invoke("workspace:link-account", props.workspace.id, account, site))
      // Cleared only once the host has accepted the account. After a failure the text stays, so it
      // can be corrected instead of typed again.
      setTyped("")
      setProblem("")
    } catch (error) {
      setProblem(errText(error))
    }
  }

  // The URL identifies the account here, not its handle, so it must be passed exactly as it was
  // listed.
  const unlink = (url: string) =>
    attempt(async () => props.onChanged(await bridge.invoke("workspace:unlink-account", props.workspace.id, url)))

  return (
    <section class={styles.section}>
      <h3>Accounts</h3>
      <p>The channels and profiles this workspace posts to. Agents read their public pages; nothing is signed in to.</p>
      <ul class={styles.accounts}>
        <For each={props.workspace.accounts} fallback={<li>No accounts linked yet.</li>}>
          {(account) => (
            <li>
              <Icon name={PLATFORM_ICONS[account.platform] ?? "globe"} />
              <span>{accountName(account)}</span>
              <Button
                kind="quiet"
                tip={account.url}
                onClick={() => attempt(() => bridge.invoke("app:open-external", account.url))}
              >
                {PLATFORM_LABELS[account.platform] ?? "Website"}
              </Button>
              <IconButton
                icon="close"
                iconSize={14}
                label={`Unlink ${accountName(account)}`}
                onClick={() => unlink(account.url)}
              />
            </li>
          )}
        </For>
      </ul>
      <div class={styles.link}>
        <TextBox
          label="Account URL or handle"
          placeholder="Paste a profile URL, or type an @handle"
          value={typed()}
          onInput={({ currentTarget }) => {
            setTyped(currentTarget.value)
            // The message was about the text as it stood before this keystroke.
            setProblem("")
          }}
          on:keydown={(event) => {
            if (event.key !== "Enter") return
            // Enter links the account; without this it could also submit a form that surrounds the
            // field.
            event.preventDefault()
            void link()
          }}
        />
        <Show when={isHandle(typed())}>
          <Select title="Platform" value={platform()} options={WITH_HANDLES} onChange={setPlatform} />
        </Show>
        <Button disabled={typed().trim() === ""} onClick={link}>
          Link
        </Button>
      </div>
      <Show when={problem()}>
        <p role="alert" class={styles.problem}>
          {problem()}
        </p>
      </Show>
    </section>
  )
}
