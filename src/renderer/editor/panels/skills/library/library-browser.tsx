/*
 * Lets a person search the published skills, open one and install it. One library object, made
 * with the browser and loaded once it is mounted, holds the search, the opened skill and the state
 * of the check; cards and page read from it and act through it. An opened skill takes the place of
 * the cards, while the search field, the progress and the error stay above either.
 */
import { For, onMount, Show } from "solid-js"
import { Button, IconButton } from "../../../ui/buttons/button"
import { TextBox } from "../../../ui/fields/text/text-box"
import { Empty } from "../../../ui/notices/empty"
import { Progress } from "../../../ui/notices/progress"
import { createLibrary, type Library } from "./library"
import styles from "./library-browser.module.css"
import { LibraryCard, OrphanCard } from "./library-card"
import { LibraryPage } from "./library-page"

interface BrowserProps {
  /** Names of the skills that the open project follows. */
  used: readonly string[]
  setUsed: (name: string, isOn: boolean) => void
  /** Shows a skill among the person's own. */
  reveal: (name: string) => void
  back: () => void
}

/** Skills that are published for everybody, to look through and to install. */
export function LibraryBrowser(props: BrowserProps) {
  const library = createLibrary(props)
  let field!: HTMLInputElement
  onMount(() => {
    field.focus()
    void library.load()
  })

  // Escape goes one step at a time: it empties a search first, and leaves the library only when
  // there is none. The event stops here, so nothing further out also acts on the same key.
  function press(event: KeyboardEvent): void {
    if (event.key !== "Escape") return
    event.stopPropagation()
    if (library.query()) library.search("")
    else props.back()
  }

  return (
    <div class={styles.library}>
      <header>
        <IconButton
          icon="chevronLeft"
          label="Back to Skills"
          onClick={() => (library.opened() ? library.open(undefined) : props.back())}
        />
        <TextBox
          ref={field}
          type="search"
          icon="search"
          label="Search the Skill Library"
          placeholder="Search the Skill Library"
          value={library.query()}
          onInput={({ currentTarget }) => library.search(currentTarget.value)}
          on:keydown={press}
        />
        <IconButton
          icon="refresh"
          label="Check for New Skills"
          disabled={library.isChecking()}
          onClick={library.refresh}
        />
      </header>
      <Show when={library.isChecking()}>
        <Progress label="Checking the library" />
      </Show>
      <Show when={library.view()?.error}>
        {(error) => (
          <p class={styles.error} role="alert">
            {error()}{" "}
            <Button kind="link" onClick={library.refresh}>
              Try Again
            </Button>
          </p>
        )}
      </Show>
      <Show when={library.opened()} fallback={<Cards library={library} />}>
        {(entry) => <LibraryPage entry={entry()} library={library} reveal={props.reveal} />}
      </Show>
    </div>
  )
}

function Cards({ library }: { library: Library }) {
  // Before the first view arrives the status counts as "checking", so the empty message doesn't
  // flash up while loading. After an error it stays away too, since the error has its own line.
  // Skills that the library dropped count as content.
  const isEmpty = () => {
    const { error, status } = library.view() ?? { status: "checking" }
    return status === "idle" && !error && library.entries().length + library.orphans().length === 0
  }
  // A search of nothing but spaces counts as no search. Otherwise the time of the last check tells
  // an empty library from one that was never looked at.
  const nothing = () => {
    const query = library.query().trim()
    if (query) return `No skills match "${query}".`
    return library.view()?.checkedAt ? "The library has no skills yet." : "The library has not been checked yet."
  }
  return (
    <Show when={!isEmpty()} fallback={<Empty>{nothing()}</Empty>}>
      <div class={styles.cards}>
        <For each={library.entries()}>{(entry) => <LibraryCard entry={entry} library={library} />}</For>
        <For each={library.orphans()}>
          {(skill) => <OrphanCard {...skill} remove={() => library.remove(skill.name)} />}
        </For>
      </div>
    </Show>
  )
}
