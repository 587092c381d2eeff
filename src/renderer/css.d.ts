declare module "*.css"

/** The classes that a view's own styles name. */
declare module "*.module.css" {
  const classes: Record<string, string>
  export default classes
}
