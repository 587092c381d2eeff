/*
 * Draws the cards of the library: one for a skill that can be opened and installed, and a plainer
 * one for an installed skill that the library no longer has. The main button takes its label, tip
 * and whether it can be pressed from `cardAction`, and passes a press on to the shared library
 * object.
 */
import { type JSX, Show } from "solid-js"
import { Button } from "../../../ui/buttons/button"
import { Icon } from "../../../ui/icon"
import { blurb, size } from "../texts"
import { cardAction, type LibraryEntry } from "./cards"
import type { Library } from "./library"
import styles from "./library-card.module.css"

/** A skill of the library among others; a press opens its page. */
export function LibraryCard(props: { entry: LibraryEntry; library: Library }) {
  const { library } = props
  // These are read once, when the card is made. That is enough inside `For`, which makes a new
  // card for a new entry object; the button below gets `props.entry` itself.
  const { name, title, author, version, preview, description, size: bytes } = props.entry
  // Enter opens the page only when the card itself has the focus; on the button inside, it must
  // press that button instead.
  const open = () => library.open(name)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button can't hold another one.
    <div
      class={styles.card}
      role="button"
      tabIndex={0}
      aria-label={title}
      on:click={open}
      on:keydown={(event) => event.key === "Enter" && event.target === event.currentTarget && open()}
    >
      <Poster address={preview?.poster} />
      <h4 data-tip={title}>
        <span>{title}</span>
        <Show when={library.isUsed(name)}>
          <span data-tip="This project uses this skill">
            <Icon name="check" size={14} />
          </span>
        </Show>
      </h4>
      <p>{blurb(description)}</p>
      <footer>
        <small data-tip={`${author} · ${version} · ${size(bytes)}`}>
          {author} · {size(bytes)}
        </small>
        <MainButton entry={props.entry} library={library} />
      </footer>
    </div>
  )
}

/** A skill that the library has no more. */
export function OrphanCard(props: { name: string; version: string; remove: () => void }) {
  // There is no page to open, so the card is no button. A version of "?" is left blank.
  return (
    <div class={styles.card}>
      <Poster />
      <h4>{props.name}</h4>
      <p>The library has it no more. It stays until you remove it.</p>
      <footer>
        <small>{props.version === "?" ? "" : props.version}</small>
        <Button onClick={props.remove}>Remove</Button>
      </footer>
    </div>
  )
}

/**
 * Without an address, as for a dropped skill, the icon fills the place.
 */
function Poster(props: { address?: string }): JSX.Element {
  return (
    <span class={styles.poster}>
      <Show when={props.address} fallback={<Icon name="skill" size={20} />}>
        {(address) => <img src={address()} alt="" loading="lazy" />}
      </Show>
    </span>
  )
}

export function MainButton(props: { entry: LibraryEntry; library: Library }) {
  // A function, so that the button follows the entry: at `installing: 40` it reads "40%", has no
  // action and can't be pressed.
  const action = () => cardAction(props.entry)
  return (
    // The tip shows on a button that can't be pressed, too.
    <span data-tip={action().hint}>
      <Button
        kind={action().action ? "primary" : "plain"}
        disabled={!action().action}
        on:click={(event) => {
          // The card around the button listens for clicks too, and would open the skill's page on
          // the same press.
          event.stopPropagation()
          void props.library.install(props.entry)
        }}
      >
        {action().label}
      </Button>
    </span>
  )
}
