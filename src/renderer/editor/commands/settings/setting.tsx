import { createContext, createUniqueId, type JSX, type ParentProps, Show, useContext } from "solid-js"
import { holdsWords } from "../search/holds-words"
import styles from "./setting.module.css"

/** Where rows of the settings stand: their section, and what the page is searched for. */
export const SettingsPlace = createContext<{ group: string; query: () => string }>({ group: "", query: () => "" })

/**
 * A row of the settings page: its title, then what it does and its controls. While the page is searched it shows only
 * where its section, title and `words` hold the query.
 */
export function Setting(props: { title: string; words?: string; children: JSX.Element }) {
  const { group, query } = useContext(SettingsPlace)
  const id = createUniqueId()
  return (
    <section
      class={styles.setting}
      aria-labelledby={id}
      hidden={!holdsWords(`${group} ${props.title} ${props.words ?? ""}`, query())}
    >
      <h3 id={id}>
        <Show when={query().trim()}>
          <span>{group}: </span>
        </Show>
        {props.title}
      </h3>
      {props.children}
    </section>
  )
}

/** Controls of a setting beside one another, with a `SettingNote` on how they stand. */
export const SettingControls = (props: ParentProps) => <div class={styles.controls}>{props.children}</div>

export const SettingNote = (props: ParentProps<{ state?: "good" | "warning" }>) => (
  <span class={styles.note} data-state={props.state}>
    {props.children}
  </span>
)
