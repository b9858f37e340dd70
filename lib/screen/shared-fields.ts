/**
 * The fields of one record that a colleague may be changing too. `createForm` has it built in; a card that saves by itself
 * makes its own:
 *
 *   const shared = createSharedFields(row, host.signal);
 *   shared.begin();                                      // the fields show the server's record
 *   shared.settle(shared.texts(), outcome.kind);         // with the texts that were sent
 *   shared.meet(() => draw(current), { by: "Анна" });    // after a conflict: both values show, see `theirs.ts`
 *
 * Fields are known by their `name`, else their `id`. What is no field, such as a checklist, joins as one of `parts`.
 */
import type { Html } from "../../contracts/html";
import { closest } from "../dom/dom";
import { type HtmlValue, html, typed } from "../dom/html";
import { paint } from "../dom/paint";
import { dottedDate } from "../domain/dates";
import { type Field, isField } from "./form-fields";
import type { Outcome } from "./outcome";
import { type Change, differencesHtml, isStoredAs, judgeField, newsHtml, type Texts, theirsHtml } from "./theirs";

export interface Part {
  /** The line of the colleague's value goes to its end. A hidden field may have none. */
  place: Element | undefined;
  /** Names the field in that line, where several have one place. */
  label?: string;
  text(): string;
  put(text: string): void;
  /** The value as people read it; of a long text, what is otherwise than in `before`. */
  say(text: string, before: string): HtmlValue;
}

export type Parts = Readonly<Record<string, Part>>;

interface SharedOptions {
  parts?: Parts;
  /** The person's text was put back into the field, for what hangs on it. */
  restored?(field: Field): void;
}

const isTicked = ({ type }: Field) => type === "checkbox" || type === "radio";
const isText = (field: Field) => !field.matches("[type=file], [type=password], .rudate-edit");
const nameOf = (field: Field) => field.labels?.[0]?.textContent?.trim() ?? field.ariaLabel ?? undefined;
const labelOf = (field: Field) => nameOf(field) ?? field.value;

function partOf(fields: readonly [Field, ...Field[]], restored?: SharedOptions["restored"]): Part {
  const [first] = fields;
  const own = first.closest(".field");
  const place = own ?? (first.type === "hidden" ? undefined : (first.parentElement ?? first));
  const isAlone = own || !place || place.querySelectorAll("input, select, textarea").length <= fields.length;
  const label = isAlone ? undefined : nameOf(first);
  if (isTicked(first)) {
    const valuesIn = (text: string) => text.split("\n");
    return {
      place: fields.length > 1 ? (first.closest("fieldset") ?? place) : place,
      label,
      text: () => fields.flatMap((field) => (field.matches(":checked") ? field.value : [])).join("\n"),
      put(text) {
        for (const field of fields) Object.assign(field, { checked: valuesIn(text).includes(field.value) });
        restored?.(first);
      },
      say(text) {
        if (fields.length === 1) return text ? "Да" : "Нет";
        return fields
          .filter(({ value }) => valuesIn(text).includes(value))
          .map(labelOf)
          .join(", ");
      },
    };
  }
  return {
    place,
    label,
    text: () => first.value,
    put(text) {
      first.value = text;
      restored?.(first);
    },
    say(text, before) {
      if (first instanceof HTMLSelectElement)
        return [...first.options].find(({ value }) => value === text)?.text ?? text;
      return first.type === "date" ? dottedDate(text) : differencesHtml(text, before);
    },
  };
}

/** Puts the caret back where the person was typing. */
function keepCaret(): () => void {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return () => {};
  const { selectionStart, selectionEnd } = field;
  return () => {
    if (selectionStart !== null && document.activeElement === field)
      field.setSelectionRange(selectionStart, selectionEnd);
  };
}

export type SharedFields = ReturnType<typeof createSharedFields>;

export function createSharedFields(root: HTMLElement, signal: AbortSignal, options: SharedOptions = {}) {
  /** What the person has last seen of the server's record. */
  let shown: Texts = {};
  /** The texts of saves without an answer. They may have arrived. */
  let sent: Texts[] = [];

  function partsNow(): [string, Part][] {
    const all = root instanceof HTMLFormElement ? root.elements : root.querySelectorAll("input, select, textarea");
    const fields = new Map<string, [Field, ...Field[]]>();
    for (const field of [...all].filter(isField).filter(isText)) {
      const name = field.name || field.id;
      const group = fields.get(name);
      if (group) group.push(field);
      else if (name) fields.set(name, [field]);
    }
    const parts = [...fields].map(([name, group]): [string, Part] => [name, partOf(group, options.restored)]);
    // A part of `options.parts` replaces the hidden field of the same name.
    return [...new Map([...parts, ...Object.entries(options.parts ?? {})])];
  }

  const texts = (): Texts => Object.fromEntries(partsNow().map(([name, part]) => [name, part.text()]));

  function forget(): void {
    for (const line of root.querySelectorAll("[data-theirs]")) line.remove();
  }

  /** `record` where the fields already hold something that is typed. */
  function begin(record = texts()): void {
    forget();
    shown = record;
    sent = [];
  }

  function addLine(place: Part["place"], content: Html, name = ""): void {
    const line = Object.assign(document.createElement("span"), { className: "field-theirs" });
    line.dataset.theirs = name;
    paint(line, content);
    place?.append(line);
  }

  /** `draw` makes the fields show the record as the server has it. Answers the field to look at first. */
  function meet(draw: () => void, change?: Change): string {
    const [mine, known, unanswered] = [texts(), shown, sent];
    // Fields where a colleague's value still waits beside the typed one, from an earlier conflict.
    const undecided = new Set(
      [...root.querySelectorAll<HTMLElement>("[data-take-theirs]")].map(({ dataset }) => dataset.takeTheirs),
    );
    const restoreCaret = keepCaret();
    draw();
    begin();
    sent = unanswered;
    const [disputed, news]: string[][] = [[], []];
    /** A table has one line for all of its cells that follow the colleague. */
    const followed = new Map<Part["place"], string[]>();
    for (const [name, part] of partsNow()) {
      const [own, now = ""] = [mine[name], shown[name]];
      if (own === undefined) continue;
      const before = {
        typed: own,
        shown: change?.isUnseen || undecided.has(name) ? undefined : known[name],
        sent: unanswered.flatMap((each) => each[name] ?? []),
      };
      const { value, theirs, isNews } = judgeField(before, now);
      if (value !== now) part.put(value);
      if (theirs === undefined && !isNews) continue;
      (isNews ? news : disputed)?.push(name);
      if (isNews && part.label) {
        followed.set(part.place, [...(followed.get(part.place) ?? []), part.label]);
        continue;
      }
      const said = isNews
        ? newsHtml(change)
        : theirsHtml(part.say(now, before.shown ?? own), change, { "data-take-theirs": name });
      addLine(part.place, html`${part.label && html`${typed(part.label)} · `}${said}`, name);
    }
    for (const [place, labels] of followed) addLine(place, html`${typed(labels.join(", "))} · ${newsHtml(change)}`);
    restoreCaret();
    return disputed?.[0] ?? news?.[0] ?? "";
  }

  function take(name: string): void {
    const part = partsNow().find(([each]) => each === name)?.[1];
    part?.put(shown[name] ?? "");
    root.querySelector(`[data-theirs="${CSS.escape(name)}"]`)?.remove();
    const own = `:is([name="${CSS.escape(name)}"], #${CSS.escape(name)})`;
    const field =
      root.querySelector<HTMLElement>(own) ?? part?.place?.querySelector<HTMLElement>("input, select, textarea");
    for (const type of ["input", "change"]) field?.dispatchEvent(new Event(type, { bubbles: true }));
    field?.focus();
  }

  root.addEventListener(
    "click",
    (event) => {
      const line = closest(event, "[data-theirs]");
      if (!line) return;
      // In the label of a switch a tap on it would switch.
      event.preventDefault();
      const button = closest(event, "[data-take-theirs]");
      if (button) take(button.dataset.takeTheirs ?? "");
    },
    { signal },
  );

  return {
    texts,
    begin,
    meet,
    /** Whether the server holds just what an unanswered save of this form has sent. Then no colleague has changed it. */
    isOwn: () => sent.some((own) => Object.entries(shown).every(([name, now]) => isStoredAs(own[name] ?? "", now))),
    settle(left: Texts, outcome: Outcome["kind"]): void {
      if (outcome === "unanswered" || outcome === "queued") sent.push(left);
      if (outcome !== "accepted") return;
      forget();
      shown = left;
      sent = [];
    },
  };
}
