/*
 * Puts the settings of all rooms on one page, by group, with a search box and a list of sections
 * beside them. The query goes down to the settings through SettingsPlace. The marked section
 * normally follows the scrolling, but one that was picked by a click or by the route holds the
 * mark and its place until a person acts in the list or types a search.
 */
import { createEffect, createSignal, For, on, onCleanup, onMount, Show } from "solid-js"
import { Dynamic } from "solid-js/web"
import { settingsOf } from "../commands/room"
import { SETTING_GROUPS, type SettingGroup } from "../commands/settings/groups"
import { SettingsPlace } from "../commands/settings/setting"
import { openProject } from "../project/open-project"
import { project, route } from "../project/route"
import { Button } from "../ui/buttons/button"
import { TextBox } from "../ui/fields/text/text-box"
import { currentSection } from "./current-section"
import styles from "./settings-page.module.css"

/**
 * Makes "New Projects" into settings-New-Projects. The headings and the lookups below both use it,
 * so they can't drift apart.
 */
const idOf = (group: SettingGroup) => `settings-${group.replace(/\s+/g, "-")}`

/** Every setting of this machine on one page, which can be searched. */
export function SettingsPage() {
  // Groups without settings are left out once, when the page is made. Each one left has a heading,
  // which the lookups by id rely on.
  const groups = SETTING_GROUPS.filter((group) => settingsOf(group).length > 0)
  const [query, setQuery] = createSignal("")
  const [current, setCurrent] = createSignal<SettingGroup | undefined>(groups[0])
  // Spaces alone are no search.
  const isSearching = () => query().trim() !== ""
  let search!: HTMLInputElement
  let list!: HTMLDivElement
  /** Stays in view while the settings around it arrive, until somebody does something in the list. */
  let picked: SettingGroup | undefined

  function follow(): void {
    // During a search the headings are hidden, so their places say nothing.
    if (isSearching() || picked) return
    // The last sections may be too short to reach the top, so the end of the list marks the last
    // one. Two pixels allow for fractions: 1199 + 800 reaches 2000 - 2. A list that hasn't been
    // scrolled doesn't count as at its end.
    const isAtEnd = list.scrollTop > 0 && list.scrollTop + list.clientHeight >= list.scrollHeight - 2
    const headings = groups.map((id) => ({ id, top: document.getElementById(idOf(id))!.getBoundingClientRect().top }))
    setCurrent(isAtEnd ? groups.at(-1) : currentSection(headings, list.getBoundingClientRect().top))
  }

  // The group is held in picked before the list scrolls, because scrolling calls follow, which
  // would mark whichever section came to the top.
  function show(group: SettingGroup): void {
    setQuery("")
    picked = group
    setCurrent(group)
    // By then the whole list is back.
    queueMicrotask(() => {
      scrollToPicked()
      // The scrolling is done already, and focus must not move the list again.
      document.getElementById(idOf(group))!.focus({ preventScroll: true })
    })
  }

  const scrollToPicked = () => picked && document.getElementById(idOf(picked))!.scrollIntoView()
  const letGo = () => {
    picked = undefined
  }

  onMount(() => {
    search.focus()
    // Signs of a person, not of the page: scrollIntoView causes scroll events too, so those can't
    // tell the two apart.
    for (const act of ["wheel", "pointerdown", "keydown"]) list.addEventListener(act, letGo, { passive: true })
    const sizes = new ResizeObserver(scrollToPicked)
    // Settings that load late push the picked heading away, and each change of size brings it
    // back.
    for (const section of list.children) sizes.observe(section)
    onCleanup(() => sizes.disconnect())
  })
  // The whole list comes back at its top.
  createEffect(on(isSearching, follow, { defer: true }))
  // Runs again when the route changes. A section that isn't among the groups leaves the page as it
  // is.
  createEffect(() => {
    const now = route()
    const asked = groups.find((group) => "section" in now && group === now.section)
    if (asked) show(asked)
  })

  return (
    <main class={styles.page} aria-label="Settings">
      <header>
        <Show when={project()?.info()}>
          {(info) => (
            <Button
              kind="quiet"
              icon="chevronLeft"
              class={styles.back}
              tip="Close Settings and go back to the project"
              onClick={() => openProject(info().id)}
            >
              <span>Back to {info().name}</span>
            </Button>
          )}
        </Show>
        <TextBox
          ref={search}
          class={styles.search}
          icon="search"
          label="Search settings"
          placeholder="Search settings"
          value={query()}
          onInput={({ currentTarget }) => {
            // The box is outside the list, whose listeners don't hear it. A group still held would
            // stop follow from marking the first section after the search.
            letGo()
            setQuery(currentTarget.value)
          }}
          onKeyDown={({ key }) => key === "Escape" && setQuery("")}
        />
      </header>
      <nav aria-label="Settings sections">
        <For each={groups}>
          {(group) => (
            <button
              type="button"
              aria-current={!isSearching() && current() === group ? "location" : undefined}
              onClick={() => show(group)}
            >
              {group}
            </button>
          )}
        </For>
      </nav>
      <div ref={list} class={styles.list} data-searching={isSearching() ? "" : undefined} onScroll={follow}>
        <For each={groups}>
          {(group) => (
            <div>
              <h2 id={idOf(group)} tabIndex={-1} hidden={isSearching()}>
                {group}
              </h2>
              <SettingsPlace.Provider value={{ group, query }}>
                <For each={settingsOf(group)}>{({ view }) => <Dynamic component={view} />}</For>
              </SettingsPlace.Provider>
            </div>
          )}
        </For>
        <p class={styles.none} role="status">
          No settings match.
        </p>
      </div>
    </main>
  )
}
