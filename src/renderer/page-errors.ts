import { bridge } from "./host/bridge"

/** Sends what fails unnoticed in this page to the app's log. */
export function reportErrors(source: "editor" | "worker"): void {
  const report = (error: unknown, fallback: string) => {
    const { message, stack } = Object(error) as { message?: unknown; stack?: unknown }
    const failure = {
      message: String(message ?? fallback),
      stack: typeof stack === "string" ? stack : undefined,
      source,
    }
    // One that can't be sent is lost: reporting that would go round in circles.
    bridge.invoke("app:renderer-error", failure).catch(() => {})
  }
  addEventListener("error", (event) => {
    // The browser's word that observers took more than one round: nothing is wrong.
    if (!event.error && event.message.startsWith("ResizeObserver loop")) event.preventDefault()
    else report(event.error, event.message)
  })
  addEventListener("unhandledrejection", ({ reason }) => report(reason, String(reason)))
}
