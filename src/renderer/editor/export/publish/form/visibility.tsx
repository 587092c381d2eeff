/*
 * Draws the part of the form that sets when a video goes out, who sees it and whether it is for
 * children. It holds no state: the small functions at the top derive the day, the time and the
 * standing of an earlier video from the form and the `now` of the props, and the controls write
 * back through setWhen, setSchedule, change and moveWaiting. A scheduled publish shows date and
 * time, an immediate one the choice of visibility. Below them stands what becomes of a video that
 * waits already, or a warning if it is out.
 */
import { Show } from "solid-js"
import { planDay, planTime } from "../../../../../shared/plan/publish-date"
import type { Problem } from "../../../../../shared/publish/checks"
import type { PublishRecord } from "../../../../../shared/publish/job"
import { localIso, scheduleLabel } from "../../../../../shared/publish/schedule"
import { Button } from "../../../ui/buttons/button"
import { Radios } from "../../../ui/fields/radios"
import { Choice, named } from "../../form/choice"
import { Hint, Pair, Setting, SettingGroup } from "../../form/setting"
import { PageLink } from "../account/guide-link"
import { dateOptions, timeOptions } from "./menus"
import { Problems } from "./problems"
import type { YouTubeForm } from "./youtube-form"
import styles from "./youtube-panel.module.css"

/**
 * Serves twice: as the least difference that counts as another time, and as the least lead that a
 * new time needs before the waiting video can be moved to it.
 */
const MOVED_MS = 60_000

/**
 * The first entry is also the fallback of `privacy` below, so private has to stay on top. `as
 * const` keeps the values as literal types instead of plain strings.
 */
const PRIVACIES = [
  { value: "private", label: "Private", note: "Only you, and people you choose, can watch it." },
  {
    value: "unlisted",
    label: "Unlisted",
    note: "Anyone with the link can watch it; it is not in search or on your channel.",
  },
  { value: "public", label: "Public", note: "Everyone can find and watch it." },
] as const

/** When a video goes out and who sees it, and what becomes of the one that waits already. */
export function Visibility(props: { form: YouTubeForm; scene: string; problems: Problem[]; now: number }) {
  const { form } = props
  const at = () => form.schedule().at
  const iso = () => (at() === undefined ? undefined : localIso(at()!))
  // An empty string stands for "not picked". A day picked without a time takes the form's
  // publishTime, while a time picked without a day is ignored, as there is nothing to set it on.
  const [day, time] = [() => planDay(iso()) ?? "", () => planTime(iso()) ?? ""]
  // Gives the whole entry, because the note under the field comes from it as well.
  const privacy = () => PRIVACIES.find(({ value }) => value === form.draft().visibility) ?? PRIVACIES[0]
  // Passes `now` on rather than leaving it to the default of Date.now(), which Solid can't track:
  // this way the answer is worked out again when the prop changes.
  const waiting = () => form.waiting(props.now)
  // A plan for 10:00:00 against a video that waits for 10:00:30 differs by 30,000 ms and counts as
  // the same; from 10:01:00 on it has moved. With no waiting video the date parses to NaN and the
  // comparison is false, so a true result means that both times exist.
  const hasMoved = () => at() !== undefined && Math.abs(at()! - Date.parse(waiting()?.publishAt ?? "")) >= MOVED_MS
  const isOut = () => {
    // The newest scheduled publish of this scene that still counts. A record that names no scene
    // is taken as one of this scene, through the default in the pattern.
    const last = form
      .records()
      .findLast(
        ({ visibility, sceneId = props.scene, status, isOfOriginal }) =>
          visibility === "scheduled" &&
          sceneId === props.scene &&
          status !== "deleted" &&
          status !== "failed" &&
          !isOfOriginal,
      )
    // Both have to hold: a video that still waits has its own box below, and one that left the
    // schedule without becoming public needs no warning.
    return !waiting() && last?.privacy === "public"
  }

  // Shown while the planned time equals that of the waiting video; once they differ, the offer to
  // move it takes this place. The other channel is looked at first, since a video there is neither
  // changed nor deleted, whatever the schedule says.
  const whatComesOf = (video: PublishRecord) => {
    if (form.isOnOtherChannel(video)) {
      return `It is on the channel "${video.account.name}", which is not the connected one: publishing again makes a second video.`
    }
    const replaced = "Publishing again uploads this cut as a new video and deletes that one, so its link stops working."
    if (form.schedule().mode === "scheduled") return replaced
    // The outcome depends on whether the film is still the same, which isn't known here, so the
    // text tells both cases. publish in the form finds out when it is pressed.
    return "While the film is the same, Publish changes that very video, which keeps its link. A changed film goes up as a new video, and that one is deleted."
  }

  // While a move runs, the line reads "Moving to". After that it is "Planned for" as long as the
  // waiting video has another time, and otherwise "Scheduled for".
  return (
    <SettingGroup title="Visibility">
      <Setting label="When">
        <Radios
          label="When to publish"
          value={form.schedule().mode}
          options={named(["scheduled", "now"] as const, {
            scheduled: form.hasOwnDate() ? "On a date of its own" : "On the project's publish date",
            now: "Publish now",
          })}
          onChange={form.setWhen}
        />
      </Setting>
      <Show
        when={form.schedule().mode === "scheduled"}
        fallback={
          <Choice
            label="Visibility"
            value={privacy().value}
            options={PRIVACIES}
            note={privacy().note}
            onChange={(visibility) => form.change({ visibility })}
          />
        }
      >
        <p class={styles.when} aria-live="polite">
          <Show when={at()} fallback="Pick the date and time it goes public.">
            {(at) => (
              <>
                {form.isMoving() ? "Moving to" : waiting() && hasMoved() ? "Planned for" : "Scheduled for"}{" "}
                <b>{scheduleLabel(at())}</b>
                {waiting() && hasMoved() && !form.isMoving() && ", which YouTube doesn't know yet"}
              </>
            )}
          </Show>
        </p>
        <Pair>
          <Choice
            label="Date"
            value={day()}
            options={dateOptions(day(), planDay(localIso(props.now))!)}
            onChange={(day) => form.setSchedule(day, time() || form.publishTime())}
          />
          <Choice
            label="Time"
            value={time()}
            options={timeOptions(time())}
            onChange={(time) => day() && form.setSchedule(day(), time, { remember: true })}
          />
        </Pair>
        <Problems of="publishAt" form={form} all={props.problems} />
        <Hint>
          Private until then, when YouTube makes it public.{" "}
          {form.isBeside()
            ? "The project's publish date is that of its first video: a change here moves this one alone."
            : "It is the project's publish date, so a change here changes the plan."}{" "}
          A time you pick also becomes this workspace's time for publish dates set without one.
        </Hint>
      </Show>
      <Show when={waiting()}>
        {(video) => (
          <div class={styles.waiting} role="status">
            <p>
              <PageLink to={video().url} tip={video().url}>
                {video().title}
              </PageLink>{" "}
              waits on YouTube for <b>{scheduleLabel(Date.parse(video().publishAt!))}</b>.
            </p>
            <Show when={hasMoved()} fallback={<p>{whatComesOf(video())}</p>}>
              <p>The time above differs. To change only the time, move it on YouTube: nothing is uploaded again.</p>
              <Button disabled={form.isMoving() || at()! <= props.now + MOVED_MS} onClick={() => form.moveWaiting()}>
                {form.isMoving() ? "Moving…" : "Move to This Time"}
              </Button>
            </Show>
          </div>
        )}
      </Show>
      <Show when={isOut()}>
        <p class={styles.note} data-level="warning">
          This scene's scheduled video is already public, so Pelmor never deletes it: publishing again makes a separate
          video.
        </p>
      </Show>
      <Hint>
        Until YouTube has audited Pelmor, YouTube keeps every video uploaded from it private, whatever is chosen here.
      </Hint>
      <Setting label="Audience">
        <Radios
          label="Made for kids"
          value={form.draft().madeForKids ? "kids" : "all"}
          options={named(["kids", "all"] as const, {
            kids: "Yes, it is made for kids",
            all: "No, it is not made for kids",
          })}
          onChange={(audience) => form.change({ madeForKids: audience === "kids" })}
        />
      </Setting>
    </SettingGroup>
  )
}
