/**
 * Runs in every frame: keeps away what a browser does by itself and an app window doesn't. It opens no further
 * windows, shows no browser menu, and leaves no page for a document that needs no request and so meets no guard.
 * It goes to the browser as text, so it uses nothing from outside itself.
 */
export function appManners(): void {
  const isMac = navigator.platform.startsWith("Mac")
  const staysHere = (link: HTMLAnchorElement) => ["", "_self", "_top", "_parent"].includes(link.target)

  const keepLinkHere = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href)
    if (!link) return
    const asksForWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (asksForWindow || !staysHere(link as HTMLAnchorElement)) event.preventDefault()
  }

  window.open = () => null
  addEventListener("click", keepLinkHere, true)
  addEventListener("auxclick", keepLinkHere, true)
  addEventListener("contextmenu", (event) => event.preventDefault())
  addEventListener("keydown", (event) => {
    // New windows, saving and printing the page, its source, bookmarks, history, search.
    const isBrowserKey = (isMac ? event.metaKey : event.ctrlKey) && /^[defghjknopstu]$/i.test(event.key)
    if (isBrowserKey || event.key === "F1") event.preventDefault()
  })
  navigation.addEventListener("navigate", (event) => {
    const { destination, downloadRequest } = event
    const meetsGuard = /^(https?|file):/.test(destination.url)
    if (!destination.sameDocument && downloadRequest === null && !meetsGuard) event.preventDefault()
  })
}
