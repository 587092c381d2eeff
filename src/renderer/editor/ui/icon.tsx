import { Show } from "solid-js"
import { PATHS } from "./icons/drawings"
import { FONT_ICONS } from "./icons/glyphs"
import "@vscode/codicons/dist/codicon.css"

export type IconName = keyof typeof FONT_ICONS | keyof typeof PATHS

/** A picture in the colour of the text around it. `fill` fills what is drawn as a line. */
export function Icon(props: { name: IconName; size?: number; fill?: boolean }) {
  const size = () => props.size ?? 16
  const path = () => (PATHS as Record<string, string>)[props.name]
  return (
    // One icon may change its name, and so move from a glyph to a drawing.
    <Show
      when={path()}
      fallback={
        <i
          class={`codicon codicon-${(FONT_ICONS as Record<string, string>)[props.name]}`}
          style={{ "font-size": `${size()}px` }}
          aria-hidden="true"
        />
      }
    >
      <svg
        width={size()}
        height={size()}
        viewBox="0 0 24 24"
        fill={props.fill ? "currentColor" : "none"}
        stroke="currentColor"
        stroke-width="1.6"
        stroke-linecap="round"
        stroke-linejoin="round"
        aria-hidden="true"
      >
        <path d={path()} />
      </svg>
    </Show>
  )
}

/** The app's own sign: a frame with a cut through it. */
export function Mark(props: { size?: number }) {
  return (
    <svg width={props.size ?? 16} height={props.size ?? 16} viewBox="0 0 24 24" aria-hidden="true">
      <path d="M2 4h9L7 20H2z" fill="currentColor" />
      <path d="M14.8 5H21v14h-9.7z" fill="none" stroke="currentColor" stroke-width="2" stroke-linejoin="round" />
    </svg>
  )
}
