const notBuilt = () => undefined;

/**
 * A record whose members read and write the globals of their names at the moment of use, so that whatever is bound
 * later is seen. The name of a screen that is not built reads as a function that does nothing.
 */
export function globalView<View extends object>(names: readonly string[], own: object = {}): View {
  const members = names.map((name) => {
    const get = () => (name in globalThis ? Reflect.get(globalThis, name) : notBuilt);
    return [name, { enumerable: true, get, set: (value: unknown) => Reflect.set(globalThis, name, value) }];
  });
  return Object.create(null, { ...Object.fromEntries(members), ...Object.getOwnPropertyDescriptors(own) });
}
