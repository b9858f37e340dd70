// What a person reads off the mounted screen.
import type { InProcessServer } from "../../server/in-process";

/**
 * The month's read as the tests hold, refuse or count it.
 */
export const MONTH_READ = { method: "GET", path: "/api/summary" };

/**
 * Throws with the selector in the message, so a missing element fails there and not later on a
 * null.
 */
export function find<Found extends HTMLElement = HTMLElement>(selector: string, root: ParentNode = document): Found {
  const found = root.querySelector<Found>(selector);
  if (!found) throw new Error(`Nothing on the page is ${selector}`);
  return found;
}

export function findAll(selector: string, root: ParentNode = document): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(selector)];
}

/**
 * Runs of white space, non-breaking ones included, become one plain space. `amountIn` relies on
 * that.
 */
export function textOf(target: string | HTMLElement, root?: ParentNode): string {
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden, such as a cell's label, is not read by a person
  return (typeof target === "string" ? find(target, root) : target).innerText.replace(/\s+/g, " ").trim();
}

/**
 * Takes the first number of the text: "−1 250 ₽" matches "−1 250" and gives -1250. A text without
 * digits gives 0, so an empty cell counts as zero in sums.
 */
export function amountIn(target: string | HTMLElement): number {
  const [amount = ""] = /[−-]?\d[\d ]*/.exec(textOf(target)) ?? [];
  return Number(amount.replace("−", "-").replaceAll(" ", ""));
}

export function dayCell(date: string, column: string): string {
  return `#summaryTable tr[data-date="${date}"] [data-col="${column}"]`;
}

/**
 * A body row without a date gives an empty string, so the length is still the count of rows.
 */
export function shownDates(): string[] {
  return [...document.querySelectorAll<HTMLElement>("#summaryTable tbody tr")].map(({ dataset }) => dataset.date ?? "");
}

export function noteField(date: string): HTMLInputElement {
  return find(`#summaryTable [data-note="${date}"]`);
}

export async function noteOnServer(server: InProcessServer, date: string): Promise<string | undefined> {
  const { body } = await server
    .api("owner")
    .get<{ notes: Record<string, string> }>("/api/summary-notes?city=severogorsk");
  return body.notes[date];
}

export async function colleagueWrites(server: InProcessServer, date: string, note: string): Promise<void> {
  // The note as it stands now is sent along as the expected one, with null for none.
  const expectedNote = (await noteOnServer(server, date)) ?? null;
  const author = {
    offlineProtocol: 1,
    expectedActorId: String(server.account("admin").id),
    clientKey: crypto.randomUUID(),
  };
  const { body } = await server
    .api("admin")
    .post("/api/summary-notes", { ...author, city: "severogorsk", date, note, expectedNote });
  // A refused write throws, so no test goes on as if the colleague had written.
  if (!body.ok) throw new Error(body.error);
}
