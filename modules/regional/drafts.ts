/**
 * What is typed into a form and not saved yet. Views draw it as the fields' values, so no repaint, read or change of
 * view can lose it:
 *
 *   const form = drafts.shown(`shift:${key}`, { revision: shift.revision, values: { camera: shift.camera } });
 *   html`<form data-draft="shift:${key}"><input name="camera" value="${form.values.camera}"></form>`
 *
 * A save sends `drafts.read(key)` and not the page's fields: what nobody has touched follows the server. Then it calls
 * `saved`, or after a conflict and a new read `overrule`.
 */
import { isField } from "../../lib/screen/form-fields";

type Values = Readonly<Record<string, string>>;

export interface StoredForm {
  /** Of the record that the values are from. Empty for one that is not saved yet. */
  revision: string | number;
  values: Values;
}

export interface ShownForm extends StoredForm {
  /** The names of the fields that hold unsaved text. */
  typed: readonly string[];
  /** Somebody else has changed a typed field meanwhile. `revision` is the old one, so that the server refuses a save. */
  isOvertaken: boolean;
}

interface Form {
  stored: StoredForm;
  /** The newest revision under which every typed field still had the value that the person saw. */
  revision: StoredForm["revision"];
  typed: Map<string, { value: string; seen: string | undefined }>;
}

export type Drafts = ReturnType<typeof createDrafts>;

export function createDrafts() {
  const forms = new Map<string, Form>();

  function show({ stored, typed, revision }: Form): ShownForm {
    const typedValues = Object.fromEntries([...typed].map(([name, { value }]) => [name, value]));
    const values = { ...stored.values, ...typedValues };
    return { values, typed: [...typed.keys()], revision, isOvertaken: revision !== stored.revision };
  }

  function shown(key: string, stored: StoredForm): ShownForm {
    const known = forms.get(key);
    const typed: Form["typed"] = known?.typed ?? new Map();
    // A colleague may have typed the very same.
    for (const [name, { value }] of typed) if (value === stored.values[name]) typed.delete(name);
    const isOvertaken = [...typed].some(([name, { seen }]) => seen !== stored.values[name]);
    const revision = known && isOvertaken ? known.revision : stored.revision;
    const form = { stored, typed, revision };
    forms.set(key, form);
    return show(form);
  }

  function type(key: string, name: string, value: string): void {
    const form = forms.get(key);
    if (!form) return;
    const stored = form.stored.values[name];
    const seen = form.typed.has(name) ? form.typed.get(name)?.seen : stored;
    if (value === stored) form.typed.delete(name);
    else form.typed.set(name, { value, seen });
  }

  return {
    shown,
    /** As it was drawn last, with what is typed. */
    read(key: string): ShownForm | undefined {
      const form = forms.get(key);
      return form && show(form);
    },
    type,
    /** The server has taken these values. What was typed after they were sent stays. */
    saved(key: string, sent: Values): void {
      const typed = forms.get(key)?.typed;
      for (const [name, { value }] of typed ?? []) if (value === sent[name]) typed?.delete(name);
    },
    /** The person has been shown what a colleague stored: the next save may replace it. */
    overrule(key: string): void {
      const form = forms.get(key);
      if (!form) return;
      form.revision = form.stored.revision;
      for (const [name, field] of form.typed) field.seen = form.stored.values[name];
    },
    drop: (key: string) => void forms.delete(key),
    /** The keys of the forms with unsaved text. */
    unsaved: () => [...forms].flatMap(([key, { typed }]) => (typed.size ? key : [])),
    clear: () => forms.clear(),
    /** Hears every field of the forms that are marked `data-draft`. */
    listen(root: HTMLElement, signal: AbortSignal): void {
      const hear = ({ target }: Event) => {
        const key = target instanceof Element && target.closest<HTMLElement>("[data-draft]")?.dataset.draft;
        if (key && isField(target) && target.name) type(key, target.name, target.value);
      };
      for (const kind of ["input", "change"]) root.addEventListener(kind, hear, { signal, capture: true });
    },
  };
}
