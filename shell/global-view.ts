const doNothing = () => undefined;

/**
 * A record whose members read and write the globals of their names at the moment of use, so that whatever is bound
 * later is seen. A name that nobody has published yet reads as a function that does nothing.
 */
export function globalView<View extends object>(names: readonly string[], own: object = {}): View {
  const members = names.map((name) => {
    const get = () => (name in globalThis ? Reflect.get(globalThis, name) : doNothing);
    return [name, { enumerable: true, get, set: (value: unknown) => Reflect.set(globalThis, name, value) }];
  });
  return Object.create(null, { ...Object.fromEntries(members), ...Object.getOwnPropertyDescriptors(own) });
}
