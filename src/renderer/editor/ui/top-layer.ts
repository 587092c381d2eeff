/**
 * Where menus, tips and notices are put: in the page, or in the modal dialog that is open, outside of which nothing can
 * be pressed. As popovers they lie above everything in there.
 */
export function topLayer(): HTMLElement {
  return [...document.querySelectorAll<HTMLElement>("dialog:modal")].at(-1) ?? document.body
}

/** Shows an element above the page once it is in it. */
export function raise(element: HTMLElement): void {
  queueMicrotask(() => element.isConnected && !element.matches(":popover-open") && element.showPopover())
}
