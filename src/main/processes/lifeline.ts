import { Socket } from "node:net"
import { LIFELINE } from "./work"

// Runs in a thread of its own: it hears the app end while the process is deep in a model.
new Socket({ fd: LIFELINE, readable: true, writable: false })
  .on("error", () => {})
  .on("close", () => process.kill(process.pid, "SIGKILL"))
  .resume()
