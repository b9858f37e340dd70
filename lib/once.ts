/**
 * Made at the first call and then kept. The browser's first formatter or collator takes a slow device a tenth of a second,
 * so nothing that the first frame imports makes one while it loads.
 */
export function once<Made>(make: () => Made): () => Made {
  let made: { value: Made } | undefined;
  return () => {
    made ??= { value: make() };
    return made.value;
  };
}
