import { clamp } from "../../../shared/numbers"

/** A notch of a mouse's wheel counts for more than a hundred pixels; fingers that pinch send a few at a time. */
const NOTCH_PX = 25

/** How much a turn of the wheel or a pinch enlarges what is under the pointer. */
export const wheelZoom = ({ deltaY }: WheelEvent): number => Math.exp(clamp(-deltaY, -NOTCH_PX, NOTCH_PX) * 0.01)
