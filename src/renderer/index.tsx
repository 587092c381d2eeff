import "./index.css"

// Every window loads this page; the address says what it is for.
const role = new URLSearchParams(location.search).get("role")

if (role === "worker") {
  const { startWorker } = await import("./host/worker")
  startWorker()
} else {
  const { startEditor } = await import("./editor/editor")
  startEditor(document.getElementById("root")!)
}
