import { fieldsOf, recordsOf, textOf } from "../../lenient"

export interface OfferedModels {
  models: { id: string; label: string }[]
  current?: string
  /** The session's option that holds the model; older programs have a call of its own for it. */
  configId?: string
}

/** The models that a new session offers. */
export function offeredModels(session: unknown): OfferedModels {
  const { configOptions, models } = fieldsOf(session)
  const option = recordsOf(configOptions).find(({ category, id }) => category === "model" || id === "model")
  if (option) {
    return {
      models: rows(option.options, ({ value, name }) => [value, name]),
      current: textOf(option.currentValue),
      configId: textOf(option.id),
    }
  }
  const { availableModels, currentModelId } = fieldsOf(models)
  return {
    models: rows(availableModels, ({ modelId, id, name }) => [modelId ?? id, name]),
    current: textOf(currentModelId),
  }
}

function rows(list: unknown, read: (row: Record<string, unknown>) => [id: unknown, label: unknown]) {
  return recordsOf(list).flatMap((row) => {
    const [id, label] = read(row).map(textOf)
    return id ? [{ id, label: label ?? id }] : []
  })
}
