/**
 * An object that answers like `target` in everything but the operations given. The others stay bound to
 * `target`, so a class keeps its private fields.
 */
export function withOperations<Target extends object>(target: Target, replaced: Partial<Target>): Target {
  return new Proxy(target, {
    get(object, name) {
      const value: unknown = Reflect.get(Object.hasOwn(replaced, name) ? replaced : object, name)
      return typeof value === 'function' ? value.bind(object) : value
    },
  })
}
