/*
 * Draws one project as a row of the list and passes what is done with it to the parent, which also
 * holds the renaming state. An empty button inside the row takes the focus and carries the spoken
 * summary. A click on a plain part of the row focuses that button, while a double click or a key
 * press goes through `open`. The texts are functions, so that Solid works them out again when the
 * project, the listing or the day changes.
 */
import { Show } from "solid-js"
import type { Label } from "../../../../shared/plan/labels"
import { mediaUrl } from "../../../host/media-url"
import { NameEdit } from "../../ui/fields/text/name-edit"
import { Icon } from "../../ui/icon"
import { PathText } from "../../ui/lists/path-text"
import { walkRows } from "../../ui/lists/walk-rows"
import type { MenuEntry } from "../../ui/menu/entries"
import { MenuButton } from "../../ui/menu/menu-button"
import { PlanBadges } from "../plan/chips"
import { locale, today } from "../plan/days"
import { planSpeech } from "../plan/plan-words"
import { homePath, listing, type ProjectRow } from "../projects"
import styles from "./project-item.module.css"
import { openedLabel, rowFacts } from "./row-facts"

/**
 * In pixels. The row sets its own height from this, so code that works out row positions has to
 * count with the same number.
 */
export const ROW_PX = 88

interface ProjectItemProps {
  project: ProjectRow
  labels: readonly Label[]
  /**
   * While this is true the name field replaces both the heading and the badges, and `open` does
   * nothing.
   */
  isRenaming: boolean
  /** Hears nothing when the person gave up. */
  onRename: (name?: string) => void
  onOpen: () => void
  onMenu: (event: MouseEvent) => void
  menu: (button: DOMRect) => MenuEntry[]
}

/** A film by its picture, with what it is and what is planned for it. */
export function ProjectItem(props: ProjectItemProps) {
  const opened = () => {
    // What was opened today was opened yesterday tomorrow.
    today()
    // Date.now() isn't tracked by Solid, so it is the read of `today()` above that brings a new
    // label after midnight.
    return openedLabel(props.project.openedAt, Date.now())
  }
  // The button has no text, so this is all that a screen reader gets as its name. Empty parts are
  // filtered out, which leaves no stray commas.
  const spoken = () =>
    [
      props.project.name,
      planSpeech(props.project.plan, today(), locale()),
      ...(props.project.videos ?? []).map(({ title, publishAt }) => {
        // A video is spoken as a plan that has nothing but its publishing time.
        return `"${title}" ${planSpeech({ publishAt }, today(), locale())}`
      }),
      opened(),
    ]
      .filter(Boolean)
      .join(", ")
  // Without a summary `rowFacts` gives an empty list, which joins to an empty text and so brings
  // up the hint.
  const facts = () => rowFacts(props.project).join("  ·  ") || "Open it once to see its size and length"
  // Until the listing is there the home folder is undefined and the path shows in full.
  const path = () => homePath(props.project.dir, listing()?.home)
  // Double click and key press both end here, so a missing folder or a name being edited stops
  // either.
  const open = () => props.project.available && !props.isRenaming && props.onOpen()
  let button!: HTMLButtonElement

  // A click made with Enter or Space has a `detail` of 0 and one made with the pointer 1 or more,
  // which is how the button below tells them apart.
  return (
    // biome-ignore lint/a11y/useSemanticElements: the list draws only the rows in view.
    <div
      role="listitem"
      class={styles.row}
      style={{ height: `${ROW_PX}px` }}
      data-missing={props.project.available ? undefined : ""}
      on:click={({ target }) => isPlain(target) && button.focus()}
      on:dblclick={({ target }) => isPlain(target) && open()}
      on:contextmenu={(event) => {
        // There is no `isPlain` check here, so a right click anywhere in the row moves the focus,
        // even out of the name field.
        button.focus()
        props.onMenu(event)
      }}
    >
      {/* A press of the pointer chooses the row; only one by key opens it at once. */}
      <button
        ref={button}
        type="button"
        class={styles.choice}
        aria-label={spoken()}
        data-row=""
        on:keydown={(event) => walkRows(event, button.closest("[role=list]")!)}
        onClick={({ detail }) => detail === 0 && open()}
      />
      <span class={styles.poster}>
        <Show when={props.project.poster} fallback={<Icon name="media" size={22} />}>
          {(poster) => <img src={mediaUrl(poster().path, poster().stamp)} alt="" draggable={false} />}
        </Show>
      </span>
      <div class={styles.facts}>
        <div class={styles.name}>
          <Show
            when={!props.isRenaming}
            fallback={<NameEdit isPlain label="Project name" name={props.project.name} onEnd={props.onRename} />}
          >
            <h3>{props.project.name}</h3>
            <PlanBadges
              plan={props.project.plan}
              movesTo={props.project.movesTo}
              videos={props.project.videos}
              labels={props.labels}
            />
          </Show>
        </div>
        <Show
          when={props.project.available}
          fallback={<p class={styles.missing}>Folder missing: moved, renamed or deleted</p>}
        >
          <p>{facts()}</p>
        </Show>
        <PathText path={path()} tip={props.project.dir} />
      </div>
      <span class={styles.opened}>{opened()}</span>
      <MenuButton class={styles.more} icon="more" title={`More for ${props.project.name}`} atEnd items={props.menu} />
    </div>
  )
}

/** Not one of the row's own controls. */
const isPlain = (target: EventTarget | null) => target instanceof Element && !target.closest("input, [aria-haspopup]")
