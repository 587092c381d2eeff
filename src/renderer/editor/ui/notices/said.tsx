import { For } from "solid-js"

/** What is said to people. Words between backticks are to be typed or stand in the code, and look so. */
export const Said = (props: { text: string }) => (
  <For each={props.text.split(/`([^`\n]+)`/)}>{(part, i) => (i() % 2 === 1 ? <code>{part}</code> : part)}</For>
)
