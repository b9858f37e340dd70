interface ElementOfKind extends HTMLElementTagNameMap {
  element: HTMLElement;
}

type ElementKinds = Readonly<Record<string, keyof ElementOfKind>>;
export type ElementsOf<Kinds extends ElementKinds> = { readonly [Id in keyof Kinds]: ElementOfKind[Kinds[Id]] };

/** An area's own elements by id, each with its tag: `findElements({ payrollBody: "element", payrollMonth: "input" })`. */
export function findElements<const Kinds extends ElementKinds>(kinds: Kinds): ElementsOf<Kinds> {
  const found = Object.entries(kinds).map(([id, kind]) => {
    const element = document.getElementById(id);
    if (element && (kind === "element" || element.localName === kind)) return [id, element];
    throw new Error(`The markup has no ${kind} #${id}`);
  });
  return Object.fromEntries(found);
}
