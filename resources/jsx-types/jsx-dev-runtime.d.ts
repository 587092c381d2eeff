export * from "./jsx-runtime"
