import { groupBy } from "../../../shared/group-by"
import { round } from "../../../shared/numbers"
import type { TopicFormat } from "../../../shared/research/run"

// How far a video went beyond what its channel usually reaches: that is demand, and no fame.

interface Viewed {
  views: number | null
  /** Null when nobody knows. */
  format: TopicFormat | null
}

/** Fewer say nothing of what is usual. */
const MIN_FOR_MEDIAN = 3

function median(values: readonly number[]): number | null {
  const sorted = values.filter((value) => Number.isFinite(value) && value >= 0).sort((a, b) => a - b)
  if (sorted.length === 0) return null
  const middle = sorted.length >> 1
  return sorted.length % 2 === 1 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** What is usual for each format, as far as there is enough to go by. */
export function mediansOf(videos: readonly Viewed[]): (format: Viewed["format"]) => number | null {
  const counted = groupBy(
    videos.filter(({ views }) => views !== null),
    ({ format }) => format,
  )
  return (format) => {
    const views = (counted.get(format) ?? []).map((video) => video.views!)
    return views.length < MIN_FOR_MEDIAN ? null : median(views)
  }
}

export function withOutliers<Video extends Viewed>(videos: readonly Video[]): (Video & { outlier: number | null })[] {
  const usual = mediansOf(videos)
  return videos.map((video) => {
    const middle = usual(video.format)
    return { ...video, outlier: video.views === null || !middle ? null : round(video.views / middle, 1) }
  })
}
