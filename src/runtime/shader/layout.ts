// How the types that a uniform may have lie in the memory of a GPU.

export type Scalar = "f32" | "i32" | "u32"

export interface Layout {
  scalar: Scalar
  /** Numbers that the author gives. */
  count: number
  /** How many of them stand side by side; a vector is one column. */
  column: number
  /** Bytes from one column to the next. */
  stride: number
  /** The type begins at a multiple of this many bytes. */
  align: number
  /** In bytes. */
  size: number
}

/** Nothing for a type that no uniform may have. Blanks must be taken out before. */
export function layoutOf(type: string): Layout | undefined {
  if (/^[fiu]32$/.test(type)) return columns(type as Scalar, 1, 1)
  const [, components, short, long] = /^vec([234])(?:([fiu])|<([fiu])32>)$/.exec(type) ?? []
  if (components) return columns(`${short ?? long}32` as Scalar, Number(components), 1)
  const [, side] = /^mat([234])x\1(?:f|<f32>)$/.exec(type) ?? []
  if (side) return columns("f32", Number(side), Number(side))
  const [, length] = /^array<vec4(?:f|<f32>),(\d+)u?>$/.exec(type) ?? []
  return Number(length) > 0 ? columns("f32", 4, Number(length)) : undefined
}

function columns(scalar: Scalar, column: number, many: number): Layout {
  // Three numbers take the room of four, except behind the last of them.
  const align = 4 * (column === 3 ? 4 : column)
  const isVector = many === 1
  const stride = isVector ? 4 * column : align
  return { scalar, count: column * many, column, stride, align, size: stride * many }
}
