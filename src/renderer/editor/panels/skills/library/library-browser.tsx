import { createSignal, For, onCleanup, onMount, Show } from "solid-js"
import { bridge } from "../../../../host/bridge"
import { Button, IconButton } from "../../../ui/buttons/button"
import { Checkbox } from "../../../ui/fields/checkbox"
import { TextBox } from "../../../ui/fields/text-box"
import { Icon } from "../../../ui/icon"
import { Empty } from "../../../ui/notices/empty"
import { Progress } from "../../../ui/notices/progress"
import { attempt, notify } from "../../../ui/toast"
import { blurb, size } from "../texts"
import { cardAction, filterLibrary, type LibraryEntry, type LibraryView } from "./cards"
import styles from "./library-browser.module.css"

/** What was read longer ago is read anew. */
const FRESH_MS = 10 * 60_000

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
  const [view, setView] = createSignal<LibraryView>()
  const [query, setQuery] = createSignal("")
  const [opened, setOpened] = createSignal<string>()
  let field!: HTMLInputElement

  const entries = () => filterLibrary(view()?.skills ?? [], query())
  const page = () => view()?.skills.find(({ name }) => name === opened())
  const isChecking = () => view()?.status === "checking"
  const refresh = () => attempt(async () => setView(await bridge.invoke("library:check")))
  const install = ({ name, title }: LibraryEntry) =>
    attempt(async () => {
      setView(await bridge.invoke("library:install", name))
      notify(`${title} is installed. Every agent can use it now; turn it on for a project with Use in This Project.`)
    })
  const remove = (name: string) =>
    attempt(async () => {
      setView(await bridge.invoke("library:remove", name))
      if (props.used.includes(name)) props.setUsed(name, false)
    })

  onMount(async () => {
    onCleanup(bridge.on("library:changed", setView))
    field.focus()
    const last = await bridge.invoke("library:view").catch(() => undefined)
    if (last) setView(last)
    if (!last?.checkedAt || Date.now() - last.checkedAt > FRESH_MS) void refresh()
  })

  function press(event: KeyboardEvent): void {
    if (event.key !== "Escape") return
    event.stopPropagation()
    if (query()) setQuery("")
    else props.back()
  }

  const nothing = () => {
    if (query().trim()) return `No skills match "${query().trim()}".`
    return view()?.checkedAt ? "The library has no skills yet." : "The library has not been checked yet."
  }

  return (
    <div class={styles.library}>
      <header>
        <IconButton
          icon="chevronLeft"
          label="Back to Skills"
          onClick={() => (opened() ? setOpened(undefined) : props.back())}
        />
        <TextBox
          ref={field}
          type="search"
          icon="search"
          label="Search the Skill Library"
          placeholder="Search the Skill Library"
          value={query()}
          onInput={({ currentTarget }) => {
            setQuery(currentTarget.value)
            setOpened(undefined)
          }}
          on:keydown={press}
        />
        <IconButton icon="refresh" label="Check for New Skills" disabled={isChecking()} onClick={refresh} />
      </header>
      <Show when={isChecking()}>
        <Progress label="Checking the library" />
      </Show>
      <Show when={view()?.error}>
        {(error) => (
          <p class={styles.error} role="alert">
            {error()}{" "}
            <Button kind="link" onClick={refresh}>
              Try Again
            </Button>
          </p>
        )}
      </Show>
      <Show when={page()} fallback={<Cards />}>
        {(entry) => <Page entry={entry()} />}
      </Show>
    </div>
  )

  function Cards() {
    const orphans = () => (query().trim() ? [] : (view()?.orphans ?? []))
    const isEmpty = () => view() && !isChecking() && !view()?.error && entries().length + orphans().length === 0
    return (
      <Show when={!isEmpty()} fallback={<Empty>{nothing()}</Empty>}>
        <div class={styles.cards}>
          <For each={entries()}>{(entry) => <Card entry={entry} />}</For>
          <For each={orphans()}>
            {({ name, version }) => (
              <div class={styles.card}>
                <span class={styles.poster}>
                  <Icon name="skill" size={20} />
                </span>
                <h4>{name}</h4>
                <p>The library has it no more. It stays until you remove it.</p>
                <footer>
                  <small>{version === "?" ? "" : version}</small>
                  <Button onClick={() => remove(name)}>Remove</Button>
                </footer>
              </div>
            )}
          </For>
        </div>
      </Show>
    )
  }

  function Card(card: { entry: LibraryEntry }) {
    const { name, title, author, version, preview } = card.entry
    const bytes = size(card.entry.size)
    return (
      // biome-ignore lint/a11y/useSemanticElements: a button can't hold another one.
      <div
        class={styles.card}
        role="button"
        tabIndex={0}
        aria-label={title}
        on:click={() => setOpened(name)}
        on:keydown={(event) => event.key === "Enter" && event.target === event.currentTarget && setOpened(name)}
      >
        <span class={styles.poster}>
          <Show when={preview?.poster} fallback={<Icon name="skill" size={20} />}>
            {(poster) => <img src={poster()} alt="" loading="lazy" />}
          </Show>
        </span>
        <h4 data-tip={title}>
          <span>{title}</span>
          <Show when={props.used.includes(name)}>
            <span data-tip="This project uses this skill">
              <Icon name="check" size={14} />
            </span>
          </Show>
        </h4>
        <p>{blurb(card.entry.description)}</p>
        <footer>
          <small data-tip={`${author} · ${version} · ${bytes}`}>
            {author} · {bytes}
          </small>
          <MainButton entry={card.entry} />
        </footer>
      </div>
    )
  }

  function MainButton(main: { entry: LibraryEntry }) {
    const action = () => cardAction(main.entry)
    return (
      // The tip shows on a button that can't be pressed, too.
      <span data-tip={action().hint}>
        <Button
          kind={action().action ? "primary" : "plain"}
          disabled={!action().action}
          on:click={(event) => {
            event.stopPropagation()
            void install(main.entry)
          }}
        >
          {action().label}
        </Button>
      </span>
    )
  }

  function Page(shown: { entry: LibraryEntry }) {
    const entry = () => shown.entry
    const facts = () => {
      const { author, version, size: bytes, category } = entry()
      return [author, version, size(bytes), ...(category ? [category] : [])].join(" · ")
    }
    const count = () => entry().examples?.length ?? 0
    return (
      <div class={styles.page}>
        <Show
          when={entry().preview?.video}
          fallback={<Show when={entry().preview?.poster}>{(poster) => <img src={poster()} alt="" />}</Show>}
        >
          {(video) => (
            // biome-ignore lint/a11y/useMediaCaption: it shows a style, and says nothing.
            <video src={video()} poster={entry().preview?.poster} controls preload="metadata" />
          )}
        </Show>
        <h4>{entry().title}</h4>
        <small>{facts()}</small>
        <div class={styles.buttons}>
          <MainButton entry={entry()} />
          <Show when={entry().installed}>
            <Button onClick={() => remove(entry().name)}>Remove</Button>
          </Show>
        </div>
        <Show when={entry().installed}>
          <Checkbox checked={props.used.includes(entry().name)} onChange={(isOn) => props.setUsed(entry().name, isOn)}>
            Use in This Project
          </Checkbox>
        </Show>
        <p>{blurb(entry().description)}</p>
        <Show when={count() > 0}>
          <p>
            {count()} example {count() === 1 ? "project" : "projects"}, which the agent reads to see how a video in this
            style is built.
          </p>
        </Show>
        <Show when={entry().tags.length > 0}>
          <ul>
            <For each={entry().tags}>{(tag) => <li>{tag}</li>}</For>
          </ul>
        </Show>
        <Show when={entry().installed}>
          <Button kind="link" onClick={() => props.reveal(entry().name)}>
            Show in Skills
          </Button>
        </Show>
      </div>
    )
  }
}
