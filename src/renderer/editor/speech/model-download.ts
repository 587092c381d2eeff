import { createSignal } from "solid-js"
import type { AppEvents } from "../../../main/ipc/channels"
import { bridge } from "../../host/bridge"
import { attempt } from "../ui/toast"

type Progress = AppEvents["app:transcriber-progress"][0]

const [modelDownload, setModelDownload] = createSignal<Progress>(null)
bridge.on("app:transcriber-progress", setModelDownload)

/** The speech models that are being downloaded. */
export { modelDownload }

/** What has arrived is kept for the next time. */
export const cancelDownload = ({ languages }: NonNullable<Progress>) =>
  attempt(() => bridge.invoke("app:cancel-transcriber", languages ? "languages" : undefined))
