import type { Html } from "../../../contracts/html";
import { closest } from "../../dom/dom";
import { readStored, writeStored } from "../../storage";
import { segmentsHtml } from "./controls";

/**
 * The switch between a screen's board and its classic form, remembered per screen on the device.
 *
 *   const presentation = createPresentation({ screen: "team" });
 *   presentation.enter();                        // when a visit begins
 *   presentation.bind(root, repaint, signal);
 *   viewBarHtml({ end: presentation.html() });   // and paint by presentation.isBoard()
 */

type Form = "board" | "classic";

interface PresentationOptions {
  screen: string;
  /** «Доска» and «Список» unless named. */
  labels?: Record<Form, string>;
  /** What shows until a person chooses, and stands first in the switch: the board unless said. */
  byDefault?: Form;
}

export interface Presentation {
  isBoard(): boolean;
  /** Decides what a visit opens with, and answers `isBoard()`. */
  enter(): boolean;
  html(): Html;
  bind(root: HTMLElement, onChange: (isBoard: boolean) => void, signal: AbortSignal): void;
}

/** The old name of a board, and that of a map which only the board has. */
const BOARD_SUFFIX = /^(#[^?]*)-(?:beta|map)(?=\?|$)/;
const ALWAYS_OPENS_BOARD = /^#(?:leads|interviews)(?:\?|$)/;

function asForm(text: string | null | undefined): Form | undefined {
  return text === "board" || text === "classic" ? text : undefined;
}

export function createPresentation({
  screen,
  labels = { board: "Доска", classic: "Список" },
  byDefault = "board",
}: PresentationOptions): Presentation {
  const key = `tk:presentation:${screen}`;
  const forms: Form[] = byDefault === "board" ? ["board", "classic"] : ["classic", "board"];
  /** A choice that the device could not store still holds for this page. */
  let unstored: Form | undefined;
  let shown = remembered();

  function remembered(): Form {
    return unstored ?? asForm(readStored(key)) ?? byDefault;
  }

  function choose(form: Form): void {
    shown = form;
    unstored = writeStored(key, form) ? undefined : form;
    // An address that still asked for the board would undo the choice at the next reload.
    if (form === "classic" && BOARD_SUFFIX.test(location.hash)) {
      history.replaceState(history.state, "", location.hash.replace(BOARD_SUFFIX, "$1"));
    }
  }

  return {
    isBoard: () => shown === "board",
    enter() {
      shown = BOARD_SUFFIX.test(location.hash) || ALWAYS_OPENS_BOARD.test(location.hash) ? "board" : remembered();
      return shown === "board";
    },
    html: () =>
      segmentsHtml({
        label: "Вид",
        mark: "data-presentation",
        chosen: shown,
        choices: forms.map((form) => ({ value: form, label: labels[form] })),
      }),
    bind(root, onChange, signal) {
      function pressed(event: Event): void {
        const form = asForm(closest(event, "[data-presentation]")?.dataset.presentation);
        if (!form) return;
        const changes = form !== shown;
        choose(form);
        if (changes) onChange(form === "board");
      }
      root.addEventListener("click", pressed, { signal });
    },
  };
}
