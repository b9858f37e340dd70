/**
 * What is typed into a form and not saved yet, for screens that are drawn from a read. Views draw it as the fields' values, so
 * no repaint, read or change of view can lose it:
 *
 *   const form = drafts.shown(`shift:${key}`, { revision: shift.revision, values: { camera: shift.camera } });
 *   html`<form data-draft="shift:${key}"><input name="camera" value="${form.values.camera}"></form>`
 *
 * A save sends `drafts.read(key)`, not the page's fields: so fields that nobody has touched follow the server. Call `sending`
 * with what is sent, and `settle` with the outcome once the record was read again. If a colleague has saved another value for a
 * typed field, it is in `form.theirs`, for `theirsHtml`. `release` gives up the typed one for it.
 */

import { isField } from "./form-fields";
import type { Outcome } from "./outcome";
import { isStoredAs, judgeField, type Texts } from "./theirs";

interface StoredForm {
  /** Of the record that the values are from. Empty for one that is not saved yet. */
  revision: string | number;
  values: Texts;
}

export interface ShownForm extends StoredForm {
  /** The names of the fields that hold unsaved text. */
  typed: readonly string[];
  /** Somebody else has changed a typed field meanwhile. `revision` is the old one, so that the server refuses a save. */
  isOvertaken: boolean;
  /** What somebody else has stored in typed fields since the typing began. */
  theirs: Texts;
}

interface TypedField {
  value: string;
  /** What was stored when the typing began. */
  before: string | undefined;
  /** The record as the person last saw it: then, or at a conflict. */
  seen: Texts;
}

interface Form {
  stored: StoredForm;
  /** The newest revision under which every typed field still had the value that the person saw. */
  revision: StoredForm["revision"];
  typed: Map<string, TypedField>;
  /** A save that is under way, or was never answered: the texts, and how the server would store them. */
  sent?: { texts: Texts; asStored: Texts };
}

export type Drafts = ReturnType<typeof createDrafts>;

export function createDrafts() {
  const forms = new Map<string, Form>();

  function show({ stored, typed, revision }: Form): ShownForm {
    const values = { ...stored.values, ...Object.fromEntries([...typed].map(([name, { value }]) => [name, value])) };
    const theirs = [...typed].flatMap(([name, { value, before }]) => {
      const now = stored.values[name];
      const verdict = now === undefined ? undefined : judgeField({ typed: value, shown: before }, now);
      return verdict?.theirs === undefined ? [] : [[name, verdict.theirs]];
    });
    const isOvertaken = revision !== stored.revision;
    return { values, typed: [...typed.keys()], revision, isOvertaken, theirs: Object.fromEntries(theirs) };
  }

  /** If the server now holds what this form has sent, that is no colleague's change, even if its reply was lost. */
  function meetOwnSave({ typed, sent }: Form, values: Texts): void {
    for (const [name, field] of typed) {
      const now = values[name];
      const asStored = sent?.asStored[name];
      if (!sent || now === undefined || now === field.seen[name]) continue;
      if (asStored === undefined || !isStoredAs(asStored, now)) continue;
      if (field.value === sent.texts[name]) typed.delete(name);
      else Object.assign(field, { before: now, seen: values });
    }
  }

  function shown(key: string, stored: StoredForm): ShownForm {
    const known = forms.get(key);
    const typed: Form["typed"] = known?.typed ?? new Map();
    if (known) meetOwnSave(known, stored.values);
    // A colleague may have typed the very same.
    for (const [name, { value }] of typed) if (value === stored.values[name]) typed.delete(name);
    const isOvertaken = [...typed].some(([name, { seen }]) => seen[name] !== stored.values[name]);
    const revision = known && isOvertaken ? known.revision : stored.revision;
    const form = { stored, typed, revision, sent: known?.sent };
    forms.set(key, form);
    return show(form);
  }

  function type(key: string, name: string, value: string): void {
    const form = forms.get(key);
    if (!form) return;
    const stored = form.stored.values[name];
    if (value === stored) form.typed.delete(name);
    else form.typed.set(name, { before: stored, seen: form.stored.values, ...form.typed.get(name), value });
  }

  /** The person has been shown what is stored by now: the next save may replace it. */
  function showStored(form: Form): void {
    for (const field of form.typed.values()) field.seen = form.stored.values;
    form.revision = form.stored.revision;
  }

  return {
    shown,
    /** As it was drawn last, with what is typed. */
    read(key: string): ShownForm | undefined {
      const form = forms.get(key);
      return form && show(form);
    },
    type,
    /** The record as the person last saw it when they began to type into that field, or at a conflict. */
    seen: (key: string, name: string): Texts | undefined => forms.get(key)?.typed.get(name)?.seen,
    /** A question has named what is stored by now. */
    noteShown(key: string): void {
      const form = forms.get(key);
      if (form) showStored(form);
    },
    /**
     * `values` are those that were `read` for this save: the person may have typed on since. `asStored` has them as the server
     * will write them.
     */
    sending(key: string, { values }: ShownForm, asStored: Texts): void {
      const form = forms.get(key);
      if (form) form.sent = { texts: values, asStored };
    },
    settle(key: string, outcome: Outcome["kind"]): void {
      const form = forms.get(key);
      // Without an answer the save may still arrive.
      if (!form?.sent || outcome === "unanswered" || outcome === "ignored") return;
      for (const [name, field] of form.typed) {
        // What was typed after it was sent stays.
        if (outcome === "accepted" && field.value === form.sent.texts[name]) form.typed.delete(name);
      }
      if (outcome === "conflict") showStored(form);
      // After an accepted save, `meetOwnSave` still needs it: the next read may be an older one.
      if (outcome !== "accepted") form.sent = undefined;
    },
    /** Gives up what is typed in one field. */
    release: (key: string, name: string) => void forms.get(key)?.typed.delete(name),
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
