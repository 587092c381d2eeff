import { type OfflineMedia, offlineSentence } from "../../../../../shared/export/offline"
import type { PublishRecord } from "../../../../../shared/publish/job"
import { type Schedule, scheduleLabel } from "../../../../../shared/publish/schedule"
import type { Question } from "../../../ui/dialog/ask"

export interface PublishPlan {
  schedule: Schedule
  /** The connected channel. */
  channel?: string
  /** Another publish of the scene that is under way. */
  under?: { title: string }
  /** The scene's video that YouTube holds back until its time. */
  held: PublishRecord | null
  /** Media that the film would miss. */
  offline: readonly OfflineMedia[]
}

/** The one question before a publish, which says all that will come of it; nothing where nothing speaks against it. */
export function publishQuestion({ schedule, channel, under, held, offline }: PublishPlan): Question | undefined {
  const isReplaced = held !== null && held.account.id === channel
  const asked = [
    ...(held ? [isReplaced ? replacing(held, schedule) : beside(held)] : []),
    ...(under
      ? [
          {
            title: "Publish it a second time?",
            body: `"${under.title}" is on its way to YouTube already. Publishing again makes another video of this scene.`,
            confirm: "Publish Again",
          },
        ]
      : []),
    ...(offline.length > 0
      ? [
          {
            title: "Publish with media offline?",
            body: `${offlineSentence(offline)}. The video shows a Media Offline slate in its place.`,
            confirm: "Publish Anyway",
          },
        ]
      : []),
  ]
  const [first] = asked
  return first && { ...first, body: asked.map(({ body }) => body).join(" "), danger: isReplaced }
}

function replacing({ title, publishAt }: PublishRecord, { mode, at }: Schedule) {
  const when = mode === "scheduled" && at !== undefined ? `scheduled for ${scheduleLabel(at)}` : "published now"
  return {
    title: "Replace the scheduled video?",
    body: `YouTube gets this cut as a new video, ${when}. Once it has uploaded, Pelmor deletes "${title}", which waits for ${labelOf(publishAt)}, so its link stops working. If that video goes public before then, it is kept.`,
    confirm: "Publish and Replace",
  }
}

function beside({ title, publishAt, account }: PublishRecord) {
  return {
    title: "Publish beside the scheduled video?",
    body: `"${title}" waits for ${labelOf(publishAt)} on the channel "${account.name}", which is not the connected one. Pelmor can't delete it there, so both videos go out.`,
    confirm: "Publish Both",
  }
}

const labelOf = (publishAt = "") => scheduleLabel(Date.parse(publishAt))
