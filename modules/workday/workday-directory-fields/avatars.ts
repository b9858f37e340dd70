/*
 * Brings initials and photos into the cards that are already on the page. Cards are matched to
 * rows by id, a row to an employee of the directory, and the employee to a photo address that
 * changes with the avatar's version. That address, kept on the element, decides whether a new
 * image is made.
 */
import type { EmployeeRosterEntry } from "../../../contracts/directory";
import type { AppState } from "../../../contracts/state";
import type { WorkdayRow } from "../../../contracts/workday";
import { employeeById, employeeByName } from "./identity";

export interface AvatarHelpers {
  betaInitials(name: string): string;
  rowIsEmpty(row: WorkdayRow): boolean;
}

function photoAddress(employee: EmployeeRosterEntry | null): string {
  return employee?.id ? `/api/employees/${encodeURIComponent(employee.id)}/avatar?v=${employee.avatar_version}` : "";
}

/** Answers whether a new photo was set. The address is noted, so one that failed is not asked for at every paint. */
function showPhoto(avatar: HTMLElement, address: string): boolean {
  // Nothing noted and no address both count as "", so an avatar that never had a photo is left
  // alone.
  if ((avatar.dataset.photo ?? "") === address) return false;
  avatar.dataset.photo = address;
  for (const old of avatar.querySelectorAll("img")) old.remove();
  // Losing a photo is a change too, but it does not count as a new one.
  if (!address) return false;
  const photo = Object.assign(new Image(), { alt: "", decoding: "async", src: address });
  photo.addEventListener("error", () => photo.remove(), { once: true });
  avatar.append(photo);
  return true;
}

/** Fills the cards' avatars in place, since a repaint would interrupt typing. Answers how many photos are new. */
export function hydrateAvatars(state: AppState, { betaInitials, rowIsEmpty }: AvatarHelpers): number {
  if (state.route !== "today" || state.rangeMode || !state.todayBeta) return 0;
  const rows = new Map(state.rows.map((row) => [row.id, row]));
  let newPhotos = 0;
  for (const card of document.querySelectorAll<HTMLElement>("#betaList .beta-row[data-row-id]")) {
    const row = rows.get(card.dataset.rowId ?? "");
    const avatar = card.querySelector<HTMLElement>(".beta-ava");
    if (!row || !avatar) continue;
    // The name is tried only when the id finds nobody.
    const employee = employeeById(state.empDir, row.employee_id) ?? employeeByName(state.empDir, row.employee);
    const letters = avatar.querySelector("b");
    const initials = betaInitials(row.employee);
    // Compared first, so a paint that changes nothing leaves the text node alone.
    if (letters && letters.textContent !== initials) letters.textContent = initials;
    avatar.classList.toggle("is-empty", !employee && rowIsEmpty(row));
    if (showPhoto(avatar, photoAddress(employee))) newPhotos++;
  }
  return newPhotos;
}
