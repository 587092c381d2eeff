/** A word of the source as people read it: "hueRotate" is "Hue Rotate". */
export function titleOf(word: string): string {
  const words = word.replace(/([a-z])([A-Z])/g, "$1 $2")
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** As `titleOf`, for what a prop offers to choose from. The canvas has a word of its own for a plain blend. */
export const optionLabel = (option: string): string => (option === "sourceOver" ? "Normal" : titleOf(option))
