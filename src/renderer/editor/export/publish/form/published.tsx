/*
 * Lists the project's YouTube records in two groups: those published from it, and those of the
 * original that it was copied from. Published drops the deleted ones and turns the order round;
 * Videos draws one group, with a link and a line of facts for each record, or nothing at all for
 * an empty group.
 */
import { For, Show } from "solid-js"
import type { PublishRecord } from "../../../../../shared/publish/job"
import { SettingGroup } from "../../form/setting"
import { momentLabel, privacyLabel } from "../account/accounts"
import { PageLink } from "../account/guide-link"
import styles from "./youtube-panel.module.css"

/** What this project has on YouTube, and the one that it is a copy of; the newest first. */
export function Published(props: { records: readonly PublishRecord[]; now: number }) {
  // The filter makes a new array, so reversing in place leaves the caller's records as they are.
  const kept = () => props.records.filter(({ status }) => status !== "deleted").reverse()
  return (
    <>
      <Videos title="Published from this project" records={kept().filter((one) => !one.isOfOriginal)} now={props.now} />
      <Videos
        title="Published from the original project"
        records={kept().filter((one) => one.isOfOriginal)}
        now={props.now}
      />
    </>
  )
}

function Videos(props: { title: string; records: readonly PublishRecord[]; now: number }) {
  // An entry is either text or something falsy that the last filter drops. Without publishAt the
  // date parses to NaN, which is not greater than any time, so the "public …" part falls away.
  const facts = ({ publishedAt, privacy, publishAt = "", status }: PublishRecord) =>
    [
      momentLabel(Date.parse(publishedAt)),
      privacy && privacyLabel(privacy),
      privacy !== "public" && Date.parse(publishAt) > props.now && `public ${momentLabel(Date.parse(publishAt))}`,
      status !== "processed" && status,
    ].filter(Boolean)
  return (
    <Show when={props.records.length > 0}>
      <SettingGroup title={props.title}>
        <ul class={styles.records}>
          <For each={props.records}>
            {(record) => (
              <li>
                <PageLink to={record.url} tip={record.url}>
                  {record.title}
                </PageLink>
                <small>{facts(record).join(" · ")}</small>
              </li>
            )}
          </For>
        </ul>
      </SettingGroup>
    </Show>
  )
}
