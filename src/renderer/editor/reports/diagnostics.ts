import { createSignal } from "solid-js"
import type { Answered } from "../../../main/ipc/channels"
import { bridge } from "../../host/bridge"
import { attempt } from "../ui/toast"

type Diagnostics = Answered<"app:diagnostics">

const [status, setStatus] = createSignal<Diagnostics | null>(null)
let isAsked = false

/** Whether this build can send reports, and whether the person lets it; null until that is known. */
export function diagnostics(): Diagnostics | null {
  if (!isAsked) {
    isAsked = true
    bridge.invoke("app:diagnostics").then(setStatus, () => {})
  }
  return status()
}

export const setCrashReports = (isOn: boolean) =>
  attempt(async () => setStatus(await bridge.invoke("app:set-crash-reports", isOn)))
