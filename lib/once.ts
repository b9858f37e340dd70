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

/**
 * What is derived from a record that is replaced when it changes, never written into: the profile, the city list. Every
 * request and every tick asks for these again and again.
 */
export function oncePerRecord<Source extends object, Made>(make: (source: Source) => Made): (source: Source) => Made {
  const known = new WeakMap<Source, { value: Made }>();
  return (source) => {
    const made = known.get(source) ?? { value: make(source) };
    known.set(source, made);
    return made.value;
  };
}

/** Answers what it made last for as long as it is given the very same things. */
export function forTheSame<Given extends readonly unknown[], Made>(
  make: (...given: Given) => Made,
): (...given: Given) => Made {
  let last: { given: Given; made: Made } | undefined;
  return (...given) => {
    const isSame = last?.given.length === given.length && last.given.every((each, index) => each === given[index]);
    if (!last || !isSame) last = { given, made: make(...given) };
    return last.made;
  };
}
