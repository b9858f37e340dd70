import { errorMessage } from "../../../lib/parse";
import { pwaHiringProfile } from "../outbox/fence";
import type { Desk, JournalPage } from "./desk";
import { addForm } from "./form";
import { engine } from "./form/proposal";
import { outboxRows } from "./outbox-rows";
import { offsetWithin, PAGE_SIZE, pageControls } from "./pages";

/** One opening of the workspace: whose it is, and what is kept from one drawing to the next. */
export interface Opening {
  readonly scope: string;
  readonly life: AbortController;
  /** False once it is closed, or somebody else is acting. */
  current(): boolean;
  cityTitle(code: string): string;
  message(text: string): void;
  render(): void;
  queueChanged(): void;
  close(): void;

  domain: string;
  /** Raised by every drawing; a slower one before it stops. */
  drawing: number;
  journalOffset: number;
  readonly pageOffsets: Map<string, number>;
  readonly releases: (() => void)[];
  readonly waiting: Desk["waiting"];
  readonly opened: Desk["opened"];
}

export async function leaveFor(opening: Opening, open: () => unknown, otherwise = ""): Promise<void> {
  try {
    const isOpen = await open();
    if (!opening.current()) return;
    if (isOpen) opening.close();
    else if (otherwise) opening.message(otherwise);
  } catch (error) {
    if (opening.current()) opening.message(errorMessage(error));
  }
}

export function deskOf(opening: Opening, journal: JournalPage): Desk {
  const { current, cityTitle, message, render, queueChanged, pageOffsets, releases, waiting, opened, life } = opening;

  function pagedRows<Row>(rows: readonly Row[], key: string, place: Element, size = PAGE_SIZE): Row[] {
    const offset = offsetWithin(pageOffsets.get(key) ?? 0, rows.length, size);
    const page = rows.slice(offset, offset + size);
    pageOffsets.set(key, offset);
    if (rows.length <= size) return page;
    pageControls(place, { offset, count: page.length, hasMore: offset + size < rows.length }, (direction) => {
      pageOffsets.set(key, Math.max(0, offset + direction * size));
      render();
    });
    return page;
  }

  const desk: Desk = {
    current,
    writable: () => current() && globalThis.TarkelOfflineResources?.canWrite() === true,
    profile: () => pwaHiringProfile() ?? {},
    snapshots: () => engine().snapshots(),
    rows: outboxRows,
    cityTitle,
    message: (text) => void (current() && message(text)),
    render,
    queueChanged,
    leaveFor: (open, otherwise) => leaveFor(opening, open, otherwise),
    signal: life.signal,
    seen: new Set(),
    journal,
    form: (place, section, spec) => addForm(desk, place, section, spec),
    pagedRows,
    onRelease: (letGo) => void releases.push(letGo),
    waiting,
    opened,
  };
  return desk;
}
