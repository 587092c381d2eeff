import "./editor/ui/theme.css"
import { startTerminalWindow } from "./editor/terminal/terminal-window"
import { startEditor } from "./editor/window/editor"
import { reportErrors } from "./page-errors"
import { guardDrops } from "./stray-drops"

// Every window loads this page; the address says what it is for. The editor stands when the page has loaded, so
// that nothing sent to it then is lost; the worker announces itself.
const role = new URLSearchParams(location.search).get("role")
reportErrors(role === "worker" ? "worker" : "editor")
guardDrops()
if (role === "worker") {
  const { startWorker } = await import("./worker/worker")
  await startWorker()
} else {
  const start = role === "terminal" ? startTerminalWindow : startEditor
  start(document.getElementById("root")!)
}
