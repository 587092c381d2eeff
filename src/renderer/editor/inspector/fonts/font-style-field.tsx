/*
 * Offers a family's faces in a select and hands the chosen one on as a weight and a style. Family,
 * current face and options are functions over the props, so they follow when these change. Faces
 * pass through the select as their styleKey and are looked up again in the same options.
 */
import { Field } from "../../ui/fields/field"
import { Select } from "../../ui/menu/select"
import { fontFamilies } from "./font-families"
import { familyNamed } from "./font-rows"
import { type FontFace, hasStyle, styleKey, styleName, styleOptions, weightOf } from "./font-styles"

/** The faces that the family really has, and the one that is written. */
export function FontStyleField(props: {
  label?: string
  family: string | undefined
  /** As they are written. */
  weight: unknown
  style: unknown
  /** What draws when no weight is written. */
  defaultWeight?: number
  /** Several elements differ. */
  mixed?: boolean
  onChange: (face: FontFace) => void
}) {
  const family = () => familyNamed(fontFamilies() ?? [], props.family)
  const current = (): FontFace => ({
    weight: weightOf(props.weight, props.defaultWeight),
    style: props.style === "italic" ? "italic" : "normal",
  })
  const faces = () => styleOptions(family(), current())
  // While the family isn't known, no face is marked as missing; styleOptions then offers Regular
  // and the current face.
  const label = (face: FontFace) =>
    family() && !hasStyle(family(), face) ? `${styleName(face)} (not in this font)` : styleName(face)
  return (
    <Field label={props.label ?? "Style"}>
      <Select
        title={props.label ?? "Style"}
        value={props.mixed ? undefined : styleKey(current())}
        placeholder="Mixed"
        options={faces().map((face) => ({ value: styleKey(face), label: label(face) }))}
        onChange={(key) => props.onChange(faces().find((face) => styleKey(face) === key)!)}
      />
    </Field>
  )
}
