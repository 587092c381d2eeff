import type { Label, LabelColor } from "../../../../shared/plan/labels"
import { bridge } from "../../../host/bridge"
import { attempt } from "../../ui/toast"

// Changes of a workspace's labels, which its projects follow. Each tells whether it was accepted.

export const addLabel = (workspace: string, name: string, color?: LabelColor) =>
  attempt(() => bridge.invoke("project:label-add", workspace, name, color), "Could not add the label")

export const updateLabel = (workspace: string, name: string, patch: Partial<Label>) =>
  attempt(() => bridge.invoke("project:label-update", workspace, name, patch), "Could not change the label")

export const removeLabel = (workspace: string, name: string) =>
  attempt(() => bridge.invoke("project:label-remove", workspace, name), "Could not remove the label")
