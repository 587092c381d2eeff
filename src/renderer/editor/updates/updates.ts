import { batch, createSignal } from "solid-js"
import type { AppEvents } from "../../../main/ipc/events"
import { bridge } from "../../host/bridge"
import { createStored } from "../ui/stored"
import { attempt, notify } from "../ui/toast"

// The main process finds updates and brings them. The window only shows how far that is.

export type UpdateState = AppEvents["updates:changed"][0]

const [updates, setUpdates] = createSignal<UpdateState | null>(null)
const [cardOpen, setCardOpen] = createSignal(false)
/** The version whose card has opened by itself, which it does once. */
const [seen, setSeen] = createStored(
  "pelmor.update.seen",
  "",
  (value: unknown): value is string => typeof value === "string",
)
/** Somebody waits for what a check finds. */
let isAwaited = false

export { cardOpen, setCardOpen, updates }

export function followUpdates(): void {
  bridge.on("updates:changed", apply)
  bridge.invoke("updates:state").then(apply, () => {})
}

function apply(next: UpdateState): void {
  const before = updates()?.status.kind
  const { status } = next
  batch(() => {
    setUpdates(next)
    if (status.kind === "available" && status.version !== seen()) {
      setSeen(status.version)
      setCardOpen(true)
    }
    if (isAwaited && before === "checking" && status.kind !== "checking") {
      isAwaited = false
      setCardOpen(true)
    }
  })
}

export async function checkForUpdates(): Promise<void> {
  const status = updates()?.status
  if (status?.kind === "disabled") {
    notify(status.reason)
    return
  }
  isAwaited = true
  setCardOpen(true)
  await attempt(async () => apply(await bridge.invoke("updates:check")))
}

export const downloadUpdate = () => attempt(async () => apply(await bridge.invoke("updates:download")))

export const restartToUpdate = () => attempt(() => bridge.invoke("updates:install"))

export const setAutoUpdates = (isOn: boolean) =>
  attempt(async () => apply(await bridge.invoke("updates:set-auto", isOn)))

/** A notice that needs no answer goes with its card. */
export function closeCard(): void {
  setCardOpen(false)
  const status = updates()?.status
  if (status?.kind === "error" || (status?.kind === "idle" && status.upToDate)) {
    void attempt(async () => apply(await bridge.invoke("updates:dismiss")))
  }
}
