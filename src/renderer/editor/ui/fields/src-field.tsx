/*
 * Shows a media path as a button that gives way to a text box once it is pressed, beside a menu of
 * the library files that fit the element's tag. Both ways lead to `onChange`, and only with a path
 * other than the current one. The box keeps its own text until it ends, which closes it and hands
 * the text back.
 */
import { createSignal, onMount, Show } from "solid-js"
import type { MenuEntry } from "../menu/entries"
import { MenuButton } from "../menu/menu-button"
import { Field } from "./field"
import styles from "./src-field.module.css"
import { TextBox } from "./text/text-box"

export interface LibraryFile {
  path: string
  kind: string
}

/** The kinds of library files that an element of each tag can play. */
const SRC_KINDS: Record<string, readonly string[]> = {
  video: ["video"],
  audio: ["audio", "video"],
  image: ["image", "sequence"],
  lottie: ["lottie"],
  captions: ["transcript"],
  imagePaint: ["image", "sequence"],
  videoPaint: ["video"],
  mask: ["sequence"],
}

/** A path splits after its last separator, so that the file's own name can stay in view. */
function splitPath(path: string): [folder: string, name: string] {
  // Without a separator both searches give -1, so the cut is 0 and the folder is empty. "a/b.mp4"
  // is cut at 2, into "a/" and "b.mp4".
  const cut = Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1
  return [path.slice(0, cut), path.slice(cut)]
}

/** The path of a media file: to type, or to choose from the library. */
export function SrcField(props: {
  label: string
  tag: string
  value: string | undefined
  files: readonly LibraryFile[]
  onChange: (path: string | undefined) => void
  placeholder?: string
}) {
  const [isEditing, setIsEditing] = createSignal(false)
  const path = () => props.value ?? ""
  const edit = () => setIsEditing(true)

  function files(): MenuEntry[] {
    // A tag that isn't in the table fits no kind, so its menu offers just the disabled line and
    // the way to edit.
    const kinds = SRC_KINDS[props.tag] ?? []
    const fitting = props.files
      .filter(({ kind }) => kinds.includes(kind))
      .map(({ path }) => ({
        label: path,
        checked: path === props.value,
        run: () => path !== props.value && props.onChange(path),
      }))
    const none = { label: "No matching files in the library", disabled: true }
    return [...(fitting.length > 0 ? fitting : [none]), { separator: true }, { label: "Edit Path...", run: edit }]
  }

  return (
    <Field
      label={props.label}
      after={
        <MenuButton class={styles.pick} icon="chevronDown" iconSize={13} title="Choose a library file" items={files} />
      }
    >
      <Show
        when={isEditing()}
        fallback={
          <button
            type="button"
            class={styles.path}
            aria-label={`${props.label}: ${path() || props.placeholder || ""}`}
            data-tip={path() ? `${path()}\nClick to edit the path` : "Click to type a path"}
            onClick={edit}
          >
            <Show when={path()} fallback={<span class={styles.folder}>{props.placeholder}</span>}>
              <span class={styles.folder}>{splitPath(path())[0]}</span>
              <span class={styles.name}>{splitPath(path())[1]}</span>
            </Show>
          </button>
        }
      >
        <PathBox
          label={props.label}
          path={path()}
          onEnd={(typed) => {
            setIsEditing(false)
            // Undefined comes from Escape and changes nothing. An emptied box gives "", which
            // differs from a path that was set and is passed on as absent.
            if (typed !== undefined && typed !== path()) props.onChange(typed || undefined)
          }}
        />
      </Show>
    </Field>
  )
}

function PathBox(props: { label: string; path: string; onEnd: (typed?: string) => void }) {
  let input!: HTMLInputElement
  let hasEnded = false
  function end(typed?: string): void {
    // Taking the box away takes the focus from it, too.
    if (hasEnded) return
    // Set before the call, since `onEnd` removes the box: the blur from that would come back in
    // here with the very text that Escape gave up.
    hasEnded = true
    props.onEnd(typed)
  }
  onMount(() => {
    input.focus()
    input.select()
  })
  return (
    <TextBox
      ref={input}
      label={props.label}
      value={props.path}
      on:keydown={(event) => {
        // Enter leaves the reporting to the blur handler, so that it ends just as a click
        // elsewhere does.
        if (event.key === "Enter") input.blur()
        if (event.key !== "Escape") return
        event.preventDefault()
        event.stopPropagation()
        end()
      }}
      onBlur={() => end(input.value)}
    />
  )
}
