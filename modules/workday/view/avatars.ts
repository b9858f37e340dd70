import type { AppState } from "../../../contracts/state";
import { employeePhotoUrl } from "../../../lib/domain/people";
import { employeeById, employeeByName } from "../../../lib/domain/roster";
import { showsOneDay } from "../../../lib/domain/workday-row";

function showPhoto(avatar: HTMLElement, address: string): void {
  const shown = avatar.querySelector("img");
  if ((shown?.getAttribute("src") ?? "") === address) return;
  shown?.remove();
  if (address) avatar.append(Object.assign(new Image(), { alt: "", decoding: "async", loading: "lazy", src: address }));
}

/** Lays photos over the cards' initials in place: a repaint would interrupt typing. */
export function hydrateAvatars(state: AppState): void {
  if (!showsOneDay(state)) return;
  const rows = new Map(state.rows.map((row) => [row.id, row]));
  for (const card of document.querySelectorAll<HTMLElement>("#betaList .beta-row[data-row-id]")) {
    const row = rows.get(card.dataset.rowId ?? "");
    const avatar = card.querySelector<HTMLElement>(".beta-ava");
    if (!row || !avatar) continue;
    const employee = employeeById(state.empDir, row.employee_id) ?? employeeByName(state.empDir, row.employee);
    showPhoto(avatar, employeePhotoUrl(employee));
  }
}
