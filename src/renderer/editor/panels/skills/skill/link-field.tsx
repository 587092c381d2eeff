/*
 * Asks for one web address and hands it on, trimmed, once it has the shape of a link. Escape and
 * the Cancel button both end in the caller's cancel.
 */
import { createSignal, onMount } from "solid-js"
import { Button } from "../../../ui/buttons/button"
import { TextBox } from "../../../ui/fields/text/text-box"
import styles from "./link-field.module.css"

/**
 * Checks the shape alone: http or https in either case, then at least one character and no white
 * space up to the end.
 */
const LINK = /^https?:\/\/\S+$/i

/** Takes the address of a video on the web. */
export function LinkField(props: { cancel: () => void; add: (link: string) => void }) {
  const [typed, setTyped] = createSignal("")
  const link = () => typed().trim()
  let field!: HTMLInputElement
  onMount(() => field.focus())
  return (
    <form
      class={styles.link}
      on:keydown={(event) => {
        if (event.key !== "Escape") return
        // Keeps Escape from also reaching key handlers on elements around this form.
        event.stopPropagation()
        props.cancel()
      }}
      onSubmit={(event) => {
        event.preventDefault()
        // The same test as on the button, so add gets no address that fails it, however the form
        // was submitted.
        if (LINK.test(link())) props.add(link())
      }}
    >
      <TextBox
        ref={field}
        label="Link to a video"
        placeholder="https://…"
        value={typed()}
        onInput={({ currentTarget }) => setTyped(currentTarget.value)}
      />
      <footer>
        <Button onClick={props.cancel}>Cancel</Button>
        <Button type="submit" kind="primary" disabled={!LINK.test(link())}>
          Download
        </Button>
      </footer>
    </form>
  )
}
