import { For, Show } from "solid-js"
import type { PublishRecord } from "../../../../../shared/publish/job"
import { SettingGroup } from "../../form/setting"
import { momentLabel, privacyLabel } from "../account/accounts"
import { PageLink } from "../account/guide-link"
import styles from "./youtube-panel.module.css"

/** What this project has on YouTube, the newest first. */
export function Published(props: { records: readonly PublishRecord[]; now: number }) {
  const kept = () => props.records.filter(({ status }) => status !== "deleted").reverse()
  const facts = ({ publishedAt, privacy, publishAt = "", status, isOfOriginal }: PublishRecord) =>
    [
      momentLabel(Date.parse(publishedAt)),
      privacy && privacyLabel(privacy),
      privacy !== "public" && Date.parse(publishAt) > props.now && `public ${momentLabel(Date.parse(publishAt))}`,
      status !== "processed" && status,
      isOfOriginal && "by the project that this is a copy of",
    ].filter(Boolean)
  return (
    <Show when={kept().length > 0}>
      <SettingGroup title="Published from this project">
        <ul class={styles.records}>
          <For each={kept()}>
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
