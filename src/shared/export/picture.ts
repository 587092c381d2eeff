import type { ExportVideo } from "./settings"

export interface PictureSize {
  width: number
  height: number
}

/** The picture that the file holds for a scene of this size; encoders want even sides. */
export function outputSize(width: number, height: number, video: ExportVideo = {}): PictureSize {
  const asked = [video.width, video.height].map(usableSide)
  if (asked[0] && asked[1]) return { width: even(asked[0]), height: even(asked[1]) }
  const short = Math.max(1, Math.min(width, height))
  const scale = (usableSide(video.resolution) ?? short) / short
  return { width: even(width * scale), height: even(height * scale) }
}

/** Where a scene lands in a picture of another shape: whole and centred. Where only the even sides differ, it fills them. */
export function placement(sceneWidth: number, sceneHeight: number, width: number, height: number) {
  const [across, down] = [width / sceneWidth, height / sceneHeight]
  const whole = Math.min(across, down)
  const isSameShape = width - sceneWidth * whole < 2 && height - sceneHeight * whole < 2
  const scale = isSameShape ? Math.max(across, down) : whole
  return { scale, x: (width - sceneWidth * scale) / 2, y: (height - sceneHeight * scale) / 2 }
}

function usableSide(side: number | undefined): number | undefined {
  return side !== undefined && side >= 16 && side <= 8192 ? Math.round(side) : undefined
}

const even = (side: number) => Math.max(2, Math.round(side / 2) * 2)
