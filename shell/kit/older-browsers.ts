// What the screens call and the oldest browsers that the build compiles for lack. All else that is younger is asked for
// with `?.` where it is used. The sign-in page and the service worker go without this file.

function supply(owner: object, parts: Readonly<Record<string, unknown>>): void {
  for (const [name, value] of Object.entries(parts)) {
    if (!(name in owner)) Object.defineProperty(owner, name, { value, configurable: true, writable: true });
  }
}

function changed<Item>(list: readonly Item[], change: (copy: Item[]) => unknown): Item[] {
  const copy = [...list];
  change(copy);
  return copy;
}

supply(Array.prototype, {
  toSorted(this: unknown[], order?: (one: unknown, other: unknown) => number) {
    return changed(this, (copy) => copy.sort(order));
  },
  toReversed(this: unknown[]) {
    return changed(this, (copy) => copy.reverse());
  },
  toSpliced(this: unknown[], ...change: [start: number, count: number, ...added: unknown[]]) {
    return changed(this, (copy) => copy.splice(...change));
  },
  with(this: unknown[], index: number, value: unknown) {
    return changed(this, (copy) => copy.splice(index, 1, value));
  },
});

supply(AbortSignal, {
  any(signals: readonly AbortSignal[]): AbortSignal {
    const either = new AbortController();
    for (const signal of signals) {
      const follow = () => either.abort(signal.reason);
      if (signal.aborted) follow();
      signal.addEventListener("abort", follow, { signal: either.signal });
    }
    return either.signal;
  },
  timeout(limitMs: number): AbortSignal {
    const late = new AbortController();
    setTimeout(() => late.abort(new DOMException("", "TimeoutError")), limitMs);
    return late.signal;
  },
});

supply(URL, {
  canParse(...address: ConstructorParameters<typeof URL>): boolean {
    try {
      return Boolean(new URL(...address));
    } catch {
      return false;
    }
  },
  parse(...address: ConstructorParameters<typeof URL>): URL | null {
    return URL.canParse(...address) ? new URL(...address) : null;
  },
});

supply(Response, {
  json(data: unknown, init: ResponseInit = {}): Response {
    const headers = new Headers(init.headers);
    headers.set("Content-Type", "application/json");
    return new Response(JSON.stringify(data), { ...init, headers });
  },
});

/** What a screen reader hears of an element, as its properties: each is the attribute of the same name. */
const HEARD = [
  "ariaBusy",
  "ariaChecked",
  "ariaCurrent",
  "ariaExpanded",
  "ariaHidden",
  "ariaInvalid",
  "ariaLabel",
  "ariaLive",
  "ariaModal",
  "ariaPressed",
  "ariaSelected",
  "ariaValueNow",
  "role",
];

for (const name of HEARD) {
  if (name in Element.prototype) continue;
  const attribute = name.toLowerCase().replace("aria", "aria-");
  Object.defineProperty(Element.prototype, name, {
    configurable: true,
    get(this: Element) {
      return this.getAttribute(attribute);
    },
    set(this: Element, value: unknown) {
      if (value === null || value === undefined) this.removeAttribute(attribute);
      else this.setAttribute(attribute, String(value));
    },
  });
}

export {};
