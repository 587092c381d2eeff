/*
 * Draws the history of a project: a form to save a version or start a branch, a choice of branch,
 * and a row per version that opens on its changed files and can bring it back. Except for the
 * form's own state, everything shown comes from the signals of one store, which the rows get
 * spread into their props. A click calls the store, which sets `busy`, asks the main process and
 * reads the list anew, so the display changes through the signals and not in the handlers. While
 * `busy` holds words, the footer shows them and the controls that would start another action are
 * disabled.
 */
import { createSignal, For, Match, Show, Switch } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { Button, IconButton } from "../../ui/buttons/button"
import { TextBox } from "../../ui/fields/text/text-box"
import { Icon, type IconName } from "../../ui/icon"
import { HeadActions } from "../../ui/lists/head-actions"
import { Select } from "../../ui/menu/select"
import { Empty } from "../../ui/notices/empty"
import { ago, bytes } from "./texts"
import { createVersions, type Version, type Versions } from "./versions"
import styles from "./versions-panel.module.css"

/**
 * Keyed by the version's kind, so the type checker asks for an entry as soon as a kind is added; a
 * row takes its entry apart without looking whether there is one. The label shows as the tip of
 * the icon.
 */
const KINDS: Record<Version["kind"], readonly [icon: IconName, label: string]> = {
  start: ["versionStart", "History started"],
  auto: ["versionAuto", "Saved automatically"],
  agent: ["versionAgent", "Agent turn"],
  undo: ["undo", "Undo"],
  redo: ["redo", "Redo"],
  restore: ["history", "Went back"],
  save: ["versionSave", "Saved by name"],
}

type Naming = "version" | "branch"

/** Versions of the project that can be gone back to. */
export function VersionsPanel(props: { project: EditorProject }) {
  // Has to be made while the component is set up: the store starts reading at once and hangs its
  // listeners on the component's cleanup, so they end when the panel closes.
  const versions = createVersions(props.project)
  const { view, problem, busy } = versions
  // Null while no form shows. One signal for both purposes means that the two forms can't be open
  // together.
  const [naming, setNaming] = createSignal<Naming | null>(null)
  // Pressing the same button twice closes the form, while the other button swaps it: from
  // "version", a press on the branch button gives "branch" and a second one null. The keyed `Show`
  // then makes a new form, so a name typed for one isn't carried over to the other.
  const toggleNaming = (what: Naming) => setNaming((now) => (now === what ? null : what))
  return (
    <div class={styles.versions}>
      <HeadActions>
        <IconButton
          icon="versionSave"
          iconSize={15}
          label="Save a version"
          disabled={busy() !== null || !view()}
          onClick={() => toggleNaming("version")}
        />
        <IconButton
          icon="branch"
          iconSize={15}
          label="New branch"
          tip="New branch from the current version"
          disabled={busy() !== null || !view()}
          onClick={() => toggleNaming("branch")}
        />
      </HeadActions>
      <Show
        when={view()}
        // The first version of a project waits until all of its footage has been looked at.
        fallback={<Empty>{problem() ?? "Reading the project and its footage…"}</Empty>}
      >
        {(shown) => (
          <>
            <div class={styles.bar}>
              <Icon name="branch" size={14} />
              <Select
                title="Branch"
                value={shown().branch}
                options={shown().branches.map((branch) => ({ value: branch, label: branch }))}
                disabled={busy() !== null || shown().branches.length < 2}
                onChange={versions.switchTo}
              />
            </div>
            <Show when={naming()} keyed>
              {(what) => <NameForm what={what} versions={versions} close={() => setNaming(null)} />}
            </Show>
            <ol>
              <For each={shown().versions}>
                {(version) => <VersionRow version={version} isCurrent={version.id === shown().head} {...versions} />}
              </For>
              <Show when={shown().versions.at(-1)?.parent}>
                <li class={styles.older}>
                  <Button onClick={() => void versions.showOlder()}>Show older versions</Button>
                </li>
              </Show>
            </ol>
            <footer data-tip="Every clip the project has used, kept once so no version loses it">
              {busy() ?? `Footage kept: ${bytes(shown().storeBytes)}`}
            </footer>
          </>
        )}
      </Show>
    </div>
  )
}

function NameForm(props: { what: Naming; versions: Versions; close: () => void }) {
  const [name, setName] = createSignal("")
  const isBranch = () => props.what === "branch"

  // Closes the form after a success. The store reports a failure itself and answers false, so the
  // form stays open with the name still in it for another try.
  async function submit(event: SubmitEvent): Promise<void> {
    event.preventDefault()
    const given = name().trim()
    // A branch can't go without a name, but a version can: the store then calls it "Saved
    // version".
    if (isBranch() && !given) return
    if (await (isBranch() ? props.versions.branch(given) : props.versions.save(given))) props.close()
  }

  return (
    <form class={styles.bar} onSubmit={submit}>
      <TextBox
        ref={(field) => queueMicrotask(() => field.focus())}
        label={isBranch() ? "Branch name" : "Version name"}
        placeholder={isBranch() ? "Branch name" : "What this version holds"}
        maxLength={isBranch() ? 60 : 200}
        value={name()}
        onInput={({ currentTarget }) => setName(currentTarget.value)}
        onKeyDown={({ key }) => key === "Escape" && props.close()}
      />
      <Button type="submit" disabled={props.versions.busy() !== null || (isBranch() && !name().trim())}>
        {isBranch() ? "Create" : "Save"}
      </Button>
    </form>
  )
}

/**
 * `For` keeps a row for as long as its version object stays in the list, so `version` may be taken
 * out of the props once. `isCurrent` and the store's signals can change under a standing row and
 * have to be read through `props`.
 */
function VersionRow(props: { version: Version; isCurrent: boolean } & Versions) {
  const { version } = props
  const [icon, label] = KINDS[version.kind]
  // The store holds a single open id, so opening one row closes another.
  const isOpen = () => props.open() === version.id
  // Undefined while the files are being read and an empty list when there are none, or when
  // reading them failed. The `Switch` below depends on that difference to choose between waiting
  // and "No text files changed."
  const files = () => props.changes()[version.id]
  return (
    <li data-current={props.isCurrent ? "" : undefined}>
      <div class={styles.row}>
        <button type="button" aria-expanded={isOpen()} onClick={() => props.toggle(version.id)}>
          <span data-tip={label}>
            <Icon name={icon} size={14} />
          </span>
          <b data-tip={version.title}>{version.title}</b>
          <small>
            {version.author} · <time dateTime={new Date(version.at).toISOString()}>{ago(version.at)}</time>
            {props.isCurrent && " · current"}
          </small>
        </button>
        <Show when={!props.isCurrent || props.isEdited()}>
          <Button
            tip="Bring the project back to this version"
            disabled={props.busy() !== null}
            onClick={() => props.restore(version)}
          >
            Restore
          </Button>
        </Show>
      </div>
      <Show when={isOpen()}>
        <ul>
          <Switch fallback={<For each={files()}>{(file) => <li>{file}</li>}</For>}>
            <Match when={!files()}>
              <li>Loading…</li>
            </Match>
            <Match when={files()?.length === 0}>
              <li>No text files changed.</li>
            </Match>
          </Switch>
        </ul>
      </Show>
    </li>
  )
}
