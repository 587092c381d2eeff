import { createSignal } from "solid-js"
import type { AppEvents } from "../../../main/ipc/events"
import { bridge } from "../../host/bridge"
import { attempt } from "../ui/toast"

type Progress = AppEvents["app:transcriber-progress"][0]

const [modelDownload, setModelDownload] = createSignal<Progress>(null)
bridge.on("app:transcriber-progress", setModelDownload)

const [neededModel, setNeededModel] = createSignal<AppEvents["app:model-progress"][0]>(null)
bridge.on("app:model-progress", setNeededModel)

/** The speech models that are being downloaded, and any other model that something waits for, such as a voice. */
export { modelDownload, neededModel }

export const cancelModel = ({ id }: { id: string }) => attempt(() => bridge.invoke("app:cancel-model", id))

/** What it is, without the size that people are told before. */
export const modelName = ({ label }: { label: string }) => label.replace(/ \(.*\)$/, "")

/** What has arrived is kept for the next time. */
export const cancelDownload = ({ languages }: NonNullable<Progress>) =>
  attempt(() => bridge.invoke("app:cancel-transcriber", languages ? "languages" : undefined))
