import type { AppState } from "../../../contracts/state";
import { employeePhotoUrl } from "../../../lib/domain/people";
import { employeeById, employeeByName } from "../../../lib/domain/roster";
import { showsOneDay } from "../../../lib/domain/workday-row";

/** The address is noted, so one that failed is not asked for at every paint. */
function showPhoto(avatar: HTMLElement, address: string): void {
  if ((avatar.dataset.photo ?? "") === address) return;
  avatar.dataset.photo = address;
  for (const old of avatar.querySelectorAll("img")) old.remove();
  if (!address) return;
  const photo = Object.assign(new Image(), { alt: "", decoding: "async", loading: "lazy", src: address });
  photo.addEventListener("error", () => photo.remove(), { once: true });
  avatar.append(photo);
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
