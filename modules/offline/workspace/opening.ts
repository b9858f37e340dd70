/*
 * Turns one opening of the workspace into the desk that sections draw themselves with. Page
 * offsets, waiting forms, opened blocks and reread causes belong to the opening and are shared by
 * reference, so they outlive a drawing, whereas `seen` and `building` start empty with each desk.
 * Turning a page writes to that shared state and then asks for a new drawing.
 */
import { actingProfile } from "../outbox/fence";
import type { Desk, JournalPage } from "./desk";
import { addForm } from "./form";
import { engine } from "./form/proposal";
import { outboxRows } from "./outbox-rows";
import { offsetWithin, PAGE_SIZE, pageControls } from "./pages";
import { leaveFor, type SavedVisit } from "./saved-dialog";

/** One opening of the workspace: whose it is, and what is kept from one drawing to the next. */
export interface Opening extends SavedVisit {
  readonly scope: string;
  cityTitle: Desk["cityTitle"];
  cities: Desk["cities"];
  sumIn: Desk["sumIn"];
  message(text: string): void;
  render(): void;
  queueChanged(): void;
  close(): void;

  domain: string;
  /** Raised by every drawing; a slower one before it stops. */
  drawing: number;
  journalOffset: number;
  readonly pageOffsets: Map<string, number>;
  /** The list whose page was turned: the next drawing begins with it in sight. */
  turned?: string;
  readonly releases: (() => void)[];
  readonly waiting: Desk["waiting"];
  readonly opened: Desk["opened"];
  readonly reread: Desk["reread"];
}

export function deskOf(opening: Opening, journal: JournalPage): Desk {
  const { current, message, render, pageOffsets, releases, life } = opening;
  const { cityTitle, cities, sumIn, queueChanged, waiting, opened, reread } = opening;

  // The stored offset is clamped first, as the list may have shrunk: with 45 rows, a size of 40
  // and an offset of 80, it becomes 40, and the last five rows are drawn between two bars. A list
  // that fits one page gets no bar.
  const pagedRows: Desk["pagedRows"] = (rows, key, place, draw, size = PAGE_SIZE) => {
    const offset = offsetWithin(pageOffsets.get(key) ?? 0, rows.length, size);
    const page = rows.slice(offset, offset + size);
    pageOffsets.set(key, offset);
    function addControls(): void {
      if (rows.length <= size) return;
      pageControls(place, { key, offset, count: page.length, hasMore: offset + size < rows.length }, (direction) => {
        pageOffsets.set(key, Math.max(0, offset + direction * size));
        opening.turned = key;
        render();
      });
    }
    addControls();
    page.forEach(draw);
    addControls();
  };

  const desk: Desk = {
    current,
    // Strictly true: without the resources global nothing can be written, and `form` below then
    // adds no block.
    writable: () => current() && globalThis.TarkelOfflineResources?.canWrite() === true,
    profile: () => actingProfile() ?? {},
    snapshots: () => engine().snapshots(),
    rows: outboxRows,
    cityTitle,
    cities,
    sumIn,
    message: (text) => void (current() && message(text)),
    render,
    queueChanged,
    leaveFor: (open, otherwise) => leaveFor(opening, open, otherwise),
    signal: life.signal,
    seen: new Set(),
    journal,
    form: (place, section, design) => void (desk.writable() && addForm(desk, place, section, design)),
    pagedRows,
    // Collected on the opening, so callbacks from successive desks gather in one list.
    onRelease: (letGo) => void releases.push(letGo),
    waiting,
    opened,
    building: [],
    reread,
  };
  return desk;
}
