import { currentProject } from "../command"

const BOXES = 'input:is([type="checkbox"], [type="radio"], [type="range"], [type="color"])'
/** Whoever opened one of these works there until it closes. */
const APART = "dialog, [popover]"

/**
 * While a project is open, a button or box that the mouse has pressed doesn't keep the focus: the next Space is to play
 * the film, not to press it again. The Tab key leads there as ever.
 */
export function installMouseFocus(): () => void {
  const isOurs = (target: EventTarget | null): target is Element =>
    target instanceof Element && !target.closest(APART) && currentProject() !== undefined

  function press(event: MouseEvent): void {
    if (!isOurs(event.target) || !event.target.closest("button")) return
    event.preventDefault()
    // What was being typed counts, as when the focus goes on.
    letGo()
  }

  function change({ target }: Event): void {
    if (isOurs(target) && target.matches(`${BOXES}:focus:not(:focus-visible)`)) letGo()
  }

  const listening = new AbortController()
  const { signal } = listening
  addEventListener("mousedown", press, { signal })
  addEventListener("change", change, { signal })
  return () => listening.abort()
}

function letGo(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}
