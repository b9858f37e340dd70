// Finding the card that another screen means. When in doubt none opens: saving the wrong one would change a stranger.
import type { Host } from "../../../contracts/host";
import type { EmployeeFields, EmployeePrefill, RosterEmployee } from "../../../contracts/team";
import { nameKey } from "../../../lib/domain/checks";
import { waPhone } from "../../../lib/domain/phone";
import { accepted, exchange, isSavedCopy, withQuery } from "../../../lib/net/api";
import { asRecord, asRecords, asText, errorMessage } from "../../../lib/parse";
import { parseRosterEmployee } from "../replies";
import { CARD_FIELDS } from "./fields";

type Entry = Record<string, unknown>;

const LIMIT_MS = 12_000;
/** The city is the directory's where a card does not name it. */
const WRITTEN_FIELDS = ["id", ...CARD_FIELDS, "has_avatar"].filter((field) => field !== "city");

const named = (entries: readonly Entry[], name: string) =>
  entries.filter((entry) => nameKey(name) && nameKey(asText(entry.full_name)) === nameKey(name));

/** A field that the reply lacks would be saved as empty. */
function completeCard(entry: Entry, city: string): RosterEmployee {
  const isOfCity = [entry.city, entry.cityCode].every((code) => (code ?? city) === city);
  if (!isOfCity || !WRITTEN_FIELDS.every((field) => Object.hasOwn(entry, field)))
    throw new Error("Карточка неполная. Открой её в Сотрудниках");
  return parseRosterEmployee(entry, city);
}

/** A row with an id is never matched by its name, even when that id is gone. */
export function cardOfRow(entries: readonly Entry[], row: { id: string; name: string }, city: string): RosterEmployee {
  const [entry, twin] = row.id ? entries.filter(({ id }) => asText(id).trim() === row.id) : named(entries, row.name);
  if (twin) throw new Error("Карточка неоднозначна. Проверь связь выхода в Сотрудниках");
  if (!entry || !asText(entry.id).trim()) throw new Error("Карточка не найдена. Проверь связь выхода в Сотрудниках");
  return completeCard(entry, city);
}

async function readDirectory(host: Host, city: string, mayBeSaved = true): Promise<Entry[]> {
  const url = withQuery("/api/employees", { city, projection: "directory" });
  const answer = await exchange(host.transport, url, { cache: "no-store" }, LIMIT_MS);
  if ([401, 403].includes(answer.response.status)) throw new Error("Доступ к карточке не подтверждён");
  const reply = accepted(answer, "Справочник выбранного города не подтверждён");
  const isUsable = mayBeSaved || !isSavedCopy(answer);
  if (!isUsable || reply.city !== city || !Array.isArray(reply.employees))
    throw new Error("Справочник выбранного города не подтверждён");
  return asRecords(reply.employees);
}

/** As the server has it now; nothing once the person has left the city. */
export async function readCard(host: Host, city: string, id: string): Promise<RosterEmployee | undefined> {
  const entry = (await readDirectory(host, city, false)).find((known) => asText(known.id) === id);
  return entry && completeCard(entry, city);
}

export interface Twin {
  card: RosterEmployee;
  sharesPhone: boolean;
}

/**
 * Who has that phone in the city, or else the very same name: payroll would give both one row. Also somebody who has left: they
 * may be back, and a second card would begin with a first day's pay.
 */
export async function findTwin(
  host: Host,
  { city, full_name, phone }: Pick<EmployeeFields, "city" | "full_name" | "phone">,
): Promise<Twin | undefined> {
  const [entries, digits] = [await readDirectory(host, city), waPhone(phone)];
  const sharer = digits ? entries.find((known) => waPhone(known.phone) === digits) : undefined;
  const entry = sharer ?? named(entries, full_name)[0];
  return entry && { card: parseRosterEmployee(entry, city), sharesPhone: entry === sharer };
}

/**
 * The card by its id, wherever a colleague has moved it. Nothing once it is in none of this person's cities: deleted,
 * merged into another, or out of their sight. A city that cannot be read leaves that open, and rejects.
 */
export async function findCard(host: Host, id: string, lastSeenIn: string): Promise<RosterEmployee | undefined> {
  const cities = new Set([lastSeenIn, ...host.state.cities.map(({ code }) => code)]);
  for (const city of cities) {
    const card = await readCard(host, city, id);
    if (card) return card;
  }
  return undefined;
}

function failureText(error: unknown): string {
  const isLate = asRecord(error).name === "TimeoutError";
  return isLate ? "Карточка не загрузилась вовремя. Попробуй ещё раз" : errorMessage(error, "Ошибка");
}

export function createFinder(host: Host, show: (employee?: EmployeePrefill) => Promise<void>) {
  let openings = 0;

  /** A newer opening, or another screen, city or day, leaves a card that is still being read unopened. */
  async function openFound(find: () => Promise<RosterEmployee>, stillHolds = () => true): Promise<void> {
    const [own, sameView] = [++openings, host.capture()];
    const [found] = await Promise.allSettled([find()]);
    if (own !== openings || !sameView() || !stillHolds()) return;
    if (found.status === "fulfilled") await show(found.value);
    else host.toast(failureText(found.reason), "error");
  }

  function personOfRow(rowId: string) {
    const row = host.state.rows.find(({ id }) => id === rowId);
    return row && { id: asText(row.employee_id).trim(), name: row.employee };
  }

  async function openEmpCardForRow(rowId: string): Promise<void> {
    const [person, city] = [personOfRow(rowId), host.city.code()];
    if (!person) return;
    const isSamePerson = () => JSON.stringify(personOfRow(rowId)) === JSON.stringify(person);
    await openFound(async () => cardOfRow(await readDirectory(host, city), person, city), isSamePerson);
  }

  /** The card opens in the city whose roster holds it, so saving it moves nobody. */
  async function findByName(name: string, cities: readonly string[]): Promise<RosterEmployee> {
    for (const city of cities) {
      const [entry, twin] = named(await readDirectory(host, city).catch(() => []), name);
      if (twin) throw new Error("Карточка неоднозначна. Проверь связь выхода в Сотрудниках");
      if (entry) return completeCard(entry, city);
    }
    throw new Error("Карточки в справочнике нет");
  }

  function openEmpCardByName(name: string, city = ""): Promise<void> {
    const isOwn = (code: string) => host.state.cities.some((known) => known.code === code);
    const cities = new Set([city.trim().toLowerCase(), host.city.code()].filter(isOwn));
    return openFound(() => findByName(name, [...cities]));
  }

  function openEmployeeDialog(employee?: EmployeePrefill): Promise<void> {
    openings += 1;
    return show(employee);
  }

  return { openEmployeeDialog, openEmpCardForRow, openEmpCardByName };
}
