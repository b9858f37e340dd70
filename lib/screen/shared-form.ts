/**
 * A form that is drawn from a read, over values that somebody else may be changing too. A save names the values that its
 * fields were drawn from (`before`), and is refused with the `current` ones when they have moved: then these show beside
 * what was typed.
 */
import type { Host } from "../../contracts/host";
import type { Reply } from "../../contracts/reply";
import { showDrawnValue } from "../dom/patch-fields";
import { asRecord } from "../parse";
import { createForm, type Form } from "./form";
import { type Fields, isField } from "./form-fields";
import type { Outcome } from "./outcome";
import type { Read } from "./read";

interface SharedFormOptions<Data> {
  source(): Read<Data>;
  /** Nothing for an answer to a save that does not hold the values. */
  parse(reply: Reply): Data | undefined;
  /** Patches the fields. */
  draw(data: Data): void;
  /** After the fields show other values than were typed. */
  shown?(): void;
  read(fields: Fields, drawn: Data): object;
  /** As `read` gives them, for untouched fields. */
  valuesOf(drawn: Data): object;
  /** As in `createForm`; `drawn` is what the fields showed before the person came. */
  send(body: object, drawn: Data): Promise<Outcome | undefined>;
  success: string;
  saved?(): unknown;
}

export interface SharedForm<Data> extends Form {
  /** For the source's `paint`: what was typed and not saved is never painted over. */
  show(data: Data): void;
  /** In place of all that stands in the fields, but not saved yet. */
  propose(data: Data): void;
  /** The server has these now, whatever was typed. */
  adopt(reply: Reply): unknown;
}

export function createSharedForm<Data>(
  host: Host,
  element: HTMLFormElement,
  options: SharedFormOptions<Data>,
): SharedForm<Data> {
  let drawn: Data;
  /** No server gives a password back, so one that is typed is nobody's to draw over. */
  const fields = () => [...element.elements].filter(isField).filter(({ type }) => type !== "password");

  const form = createForm<object>(host, element, {
    read: (typed) => ({ ...options.read(typed, drawn), before: options.valuesOf(drawn) }),
    send: (body) => options.send(body, drawn),
    success: options.success,
    async done(outcome, { isLate }) {
      const saved = outcome.kind === "accepted" && options.parse(outcome.reply);
      if (saved && !isLate) standOn(saved);
      else if (isLate || outcome.kind === "accepted") await options.source().reload();
      await options.saved?.();
    },
    present({ reply }) {
      const current = options.parse(asRecord(reply.current));
      if (!current) return undefined;
      const show = () => {
        standOn(current);
        propose(current);
      };
      return { show };
    },
  });

  function standOn(data: Data): void {
    drawn = data;
    options.source().amend(() => data);
  }

  function propose(data: Data): void {
    options.draw(data);
    for (const field of fields()) showDrawnValue(field);
    options.shown?.();
  }

  return {
    ...form,
    show(data) {
      if (form.isDirty()) return;
      drawn = data;
      propose(data);
      form.markClean();
    },
    propose,
    adopt(reply) {
      form.begin();
      const data = options.parse(reply);
      return data ? standOn(data) : options.source().reload();
    },
  };
}
