import "./index.css"
import { startEditor } from "./editor/editor"

// Every window loads this page; the address says what it is for. The editor stands when the page has loaded, so
// that nothing sent to it then is lost; the worker announces itself.
if (new URLSearchParams(location.search).get("role") === "worker") {
  const { startWorker } = await import("./host/worker")
  await startWorker()
} else {
  startEditor(document.getElementById("root")!)
}
