/*
 * Turns a typed title, a purpose and a scope into a new skill. The skill's name is derived from
 * the title as it is typed, and one check of that name feeds both the message under the field and
 * the Create button. Submitting builds the starting text and hands name, text and scope to the
 * skills object; cancelling goes back to the list.
 */
import { createSignal, onMount, Show } from "solid-js"
import { Button } from "../../../ui/buttons/button"
import { Radios } from "../../../ui/fields/radios"
import { TextArea } from "../../../ui/fields/text/text-area"
import { TextBox } from "../../../ui/fields/text/text-box"
import { OWN_SCOPES, type OwnScope, scopePhrase, scopeTitle } from "../scopes"
import type { Skills } from "../skills"
import { nameProblem, newSkillText, skillName } from "./new-skill"
import styles from "./new-skill-form.module.css"

/** Begins a skill: what it is called, when agents follow it, and whose films it is for. */
export function NewSkillForm(props: { skills: Skills }) {
  const { skills } = props
  const [typed, setTyped] = createSignal("")
  const [purpose, setPurpose] = createSignal("")
  const [scope, setScope] = createSignal<OwnScope>("workspace")
  let field!: HTMLInputElement
  // The ref is filled while the form is being built, so the field can be focused only once that is
  // done.
  onMount(() => field.focus())

  // "Client reels" becomes client-reels. Text without any plain letter or digit becomes an empty
  // name, which nameProblem then reports.
  const name = () => skillName(typed())
  // Rows can be undefined, and then no name counts as taken.
  const problem = () =>
    nameProblem(
      name(),
      (skills.rows() ?? []).map((row) => row.name),
    )
  const options = () =>
    OWN_SCOPES.map((value) => ({
      value,
      label: scopeTitle(value, skills.workspace()),
      tip: `Applies to ${scopePhrase(value, skills.workspace())}`,
    }))
  const cancel = () => skills.show("list")

  // Handles Escape anywhere in the form and Enter in the text area. Enter in the name box is left
  // to the browser, which submits the form by itself.
  function press(event: KeyboardEvent & { currentTarget: HTMLFormElement }): void {
    const isLine = event.key === "Enter" && event.target instanceof HTMLTextAreaElement
    if (event.key !== "Escape" && !isLine) return
    // Keeps Enter from putting a line break into the purpose before the form is submitted.
    event.preventDefault()
    // The listener sits on the form itself through on:keydown, not delegated to the document as
    // Solid does with onKeyDown, so the key is stopped before elements around the form get it.
    event.stopPropagation()
    // A purpose is one sentence, however many lines it takes here.
    if (isLine) event.currentTarget.requestSubmit()
    else cancel()
  }

  return (
    <form
      class={styles.form}
      aria-label="New skill"
      on:keydown={press}
      onSubmit={(event) => {
        event.preventDefault()
        // Submitting from the text area with requestSubmit does not pass through the Create
        // button, so its disabled state is no guard there and the name is checked here too.
        if (!problem()) void skills.create(name(), newSkillText(name(), purpose()), scope())
      }}
    >
      <div>
        <span>Name</span>
        <TextBox
          ref={field}
          label="Name"
          placeholder="Client reels"
          value={typed()}
          onInput={({ currentTarget }) => setTyped(currentTarget.value)}
        />
      </div>
      <Show when={typed().trim()}>
        <Show when={problem()} fallback={<small>Saved as {name()}</small>}>
          {(why) => <small data-wrong="">{why()}</small>}
        </Show>
      </Show>
      <div>
        <span>Use it when</span>
        <TextArea
          label="Use it when"
          rows={3}
          placeholder="cutting short reels for this client"
          value={purpose()}
          onInput={setPurpose}
        />
      </div>
      <div>
        <span>Where it applies</span>
        <Radios label="Where it applies" options={options()} value={scope()} onChange={setScope} />
      </div>
      <footer>
        <Button onClick={cancel}>Cancel</Button>
        <Button type="submit" kind="primary" disabled={problem() !== undefined || skills.busy() !== undefined}>
          Create
        </Button>
      </footer>
    </form>
  )
}
