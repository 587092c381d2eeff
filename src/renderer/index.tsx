import "./editor/ui/theme.css"
import { startEditor } from "./editor/window/editor"
import { reportErrors } from "./page-errors"
import { guardDrops } from "./stray-drops"

// Every window loads this page; the address says what it is for. The editor stands when the page has loaded, so
// that nothing sent to it then is lost; the worker announces itself.
const isWorker = new URLSearchParams(location.search).get("role") === "worker"
reportErrors(isWorker ? "worker" : "editor")
guardDrops()
if (isWorker) {
  const { startWorker } = await import("./worker/worker")
  await startWorker()
} else {
  startEditor(document.getElementById("root")!)
}
