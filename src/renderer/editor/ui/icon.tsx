const SHAPES = {
  back: "M10 3 5 8l5 5",
  folder: "M2 4.5h4l1.5 1.5H14v7H2z",
  pause: "M5.5 3.5v9M10.5 3.5v9",
  play: "M5 3.2v9.6L12.6 8z",
  redo: "M10.5 3 13.5 6l-3 3M13 6H6.5a3.5 3.5 0 0 0 0 7H9",
  undo: "M5.5 3 2.5 6l3 3M3 6h6.5a3.5 3.5 0 0 1 0 7H7",
}

export type IconName = keyof typeof SHAPES

/** A drawing in the colour of the text around it. */
export function Icon(props: { name: IconName }) {
  return (
    <svg class="icon" viewBox="0 0 16 16" aria-hidden="true" classList={{ filled: props.name === "play" }}>
      <path d={SHAPES[props.name]} />
    </svg>
  )
}
