// The search field above a list, with the `[data-search-clear]` beside it that empties it.
//
//   const search = bindListSearch(host, teamSearch, paint);
//   people.filter(({ name, phone }) => matchesSearch(search.query(), [name, phone]))
//   reveal: ({ kind, text }) => kind === "search" && search.open(text)
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { hasPhonePart } from "../domain/phone";
import { asText } from "../parse";
import { emptyHtml } from "./look/panels";

const TYPING_PAUSE_MS = 150;

export interface ListSearch {
  /** What the list is searched for, trimmed and in lower case; empty for all of it. */
  query(): string;
  /** For a jump to one record, which the search could hide. The caller repaints. */
  clear(): void;
  /** `{ kind: "search" }` of a screen's `reveal`: the field has the focus, and a text that comes along is searched for at once. */
  open(text?: unknown): true;
}

/** `repaint` follows a pause in typing, and every other change at once. */
export function bindListSearch({ signal }: Host, input: HTMLInputElement, repaint: () => void): ListSearch {
  const button = input.parentElement?.querySelector<HTMLElement>("[data-search-clear]");
  let query = "";
  let pause: ReturnType<typeof setTimeout> | undefined;

  function showButton(): void {
    if (button) button.hidden = !input.value;
  }

  function take(): void {
    clearTimeout(pause);
    query = input.value.trim().toLowerCase();
    showButton();
  }

  function apply(): void {
    take();
    repaint();
  }

  function write(text: string): void {
    input.value = text;
    take();
  }

  const clear = () => write("");

  function onInput(): void {
    showButton();
    clearTimeout(pause);
    pause = setTimeout(apply, TYPING_PAUSE_MS);
  }

  input.addEventListener("input", onInput, { signal });
  button?.addEventListener(
    "click",
    () => {
      // First, for a phone folds an empty search unless somebody is in it.
      input.focus();
      clear();
      repaint();
    },
    { signal },
  );
  // What was looked for in one city, or typed just before it was left, hides nobody in the next.
  addEventListener("tarkel:city-changed", clear, { signal });
  signal.addEventListener("abort", clear);

  return {
    query: () => query,
    clear,
    open(text) {
      if (typeof text === "string") {
        write(text.trim());
        repaint();
      }
      input.focus();
      input.select();
      return true;
    },
  };
}

/** A plain part of any field; of a phone also one that is written in another way. */
export function matchesSearch(query: string, fields: readonly unknown[]): boolean {
  return !query || fields.some((field) => asText(field).toLowerCase().includes(query) || hasPhonePart(field, query));
}

export function nothingFoundHtml(query: string): Html {
  return emptyHtml({ icon: "search-x", title: "Ничего не найдено", text: `По запросу «${query}» совпадений нет.` });
}
