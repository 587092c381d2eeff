/*
 * Gives groups of controls in the panel one common heading.
 */
import type { JSX } from "solid-js"
import styles from "./heading.module.css"

export const Heading = (props: { children: JSX.Element }) => <h4 class={styles.heading}>{props.children}</h4>
