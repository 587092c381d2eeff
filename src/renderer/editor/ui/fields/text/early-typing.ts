/** Takes what is typed for a field that isn't there yet. Without it the first letters of a fast hand would be shortcuts. */
export function catchTyping() {
  const field = document.createElement("textarea")
  field.style.cssText =
    "position: fixed; inset: 0 auto auto 0; width: 1px; height: 1px; opacity: 0; pointer-events: none"
  document.body.append(field)
  field.focus({ preventScroll: true })
  return { field, text: () => field.value, end: () => field.remove() }
}
