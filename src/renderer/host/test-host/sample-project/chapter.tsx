/**
 * Shows `name` for two seconds, counted from `start` by the group.
 */
export function Chapter(props: { name: string; start: number }) {
  return (
    <group start={props.start}>
      <text end="2s">{props.name}</text>
    </group>
  )
}
