// The roads by which a card reaches the server: through the outbox where that is safe, else directly.
import type { Host } from "../../../contracts/host";
import type { OfflineCommandOptions } from "../../../contracts/offline-operations";
import type { Reply } from "../../../contracts/reply";
import type { EmployeeFields, EmployeeRecord } from "../../../contracts/team";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { nameKey } from "../../../lib/domain/checks";
import { EMPLOYEE_CONTRACT } from "../../../lib/domain/employees";
import { waPhone } from "../../../lib/domain/phone";
import { withQuery } from "../../../lib/net/api";
import { asRecord, asText } from "../../../lib/parse";
import { createCommand, type Write } from "../../../lib/screen/command";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import type { Listed } from "../../../lib/screen/unheard";
import { readCard } from "./find";

/** What a save stands on. */
export interface Standing {
  /** Empty until the person exists. */
  id: string;
  /** Where the card is now, or where the dialog for a new one was opened. */
  city: string;
  baseline: unknown;
  interviewId: string;
  /** One opening makes one person, also when the answer is lost and a field is changed before the next press. */
  creationKey: string;
}

const PATH = "/api/employees";
const HIRING_LEDGER = "tarkel-operations:hiring:pending-commands:v1";

/** A save that closes the person's sign-in is asked about, and never waits on a device. */
export function closesAccess({ id }: Standing, { status }: EmployeeFields): boolean {
  return id !== "" && status !== "active";
}

function entityKeyOf({ id, city }: Standing): string {
  return id || `employees:${city}`;
}

/** The city's roster on this device, if its lease lets this person write. */
async function leasedRoster(city: string) {
  const engine = globalThis.TarkelOfflineOperations;
  if (!engine) return undefined;
  const reads = [withQuery(PATH, { city }), withQuery(PATH, { city, projection: "directory" })];
  await Promise.all(reads.map((url) => engine.whenReadSaved(url)));
  const saved = await engine.snapshots();
  return saved.find(({ path, value }) => reads.includes(path) && engine.capabilities(value).length > 0);
}

type Roster = Awaited<ReturnType<typeof leasedRoster>>;

function offlineRoad(standing: Standing, fields: EmployeeFields, roster: Roster): OfflineCommandOptions | undefined {
  // Only the server can turn a VK name or link into a number.
  if (closesAccess(standing, fields) || !/^([1-9]\d*)?$/.test(asText(fields.vk_user_id))) return undefined;
  const { id, city, baseline } = standing;
  const current = id ? baseline : roster?.value.offlineCurrent;
  if (!roster || asRecord(current).employeeContract !== EMPLOYEE_CONTRACT) return undefined;
  const operation = id ? "employee.edit" : "employee.create";
  const entityKey = entityKeyOf(standing);
  return { operation, city, current, entityKey, readPath: roster.path, title: fields.full_name };
}

/** A server need not know the key of a card that comes directly, and one person would have two. */
function listedCard({ city }: Standing, fields: EmployeeFields, roster: Roster): Listed {
  const [name, phone] = [nameKey(fields.full_name), waPhone(fields.phone)];
  return {
    path: withQuery(PATH, { city: fields.city, projection: "directory" }),
    shown: city === fields.city ? roster?.value : undefined,
    partOf: ({ employees }) => ({ items: employees }),
    isSame: (card) => nameKey(asText(card.full_name)) === name && waPhone(card.phone) === phone,
  };
}

function isLinked({ ok, hiringLink }: Reply): boolean {
  return ok === true && Boolean(hiringLink) && asRecord(hiringLink).ok !== false;
}

export function createSaver(host: Host) {
  const save = createCommand(host, { failure: "Ошибка" });
  const hire = createCommand(host, { failure: "Ошибка", keepAs: HIRING_LEDGER });

  /** By interview: the person who was saved without a link to it, and their fields as long as those are unchanged. */
  const unlinked = new Map<string, { id: string; first?: EmployeeRecord }>();

  /** A repeated key brings the first reply again, whatever has become of that card since. A list that cannot be read proves nothing. */
  async function namesDeletedCard(outcome: Outcome, city: string): Promise<boolean> {
    if (outcome.kind !== "accepted" || !outcome.reply.dedup) return false;
    const id = asText(asRecord(outcome.reply.employee).id);
    return readCard(host, city, id).then(
      (card) => card === undefined,
      () => false,
    );
  }

  /** Its key outlives a reload, and is given up only when the interview is linked too. */
  async function sendHire(record: EmployeeRecord, { interviewId, baseline }: Standing): Promise<Outcome> {
    const saved = unlinked.get(interviewId);
    // Changed fields get a new key, which without the id would make a second person.
    const body = {
      ...record,
      interviewId,
      ...(record.id && { expectedCurrent: baseline }),
      ...(saved && !isCanonicallyEqual(saved.first ?? null, record) && { id: saved.id }),
    };
    const write: Write = { path: PATH, body, about: interviewId, proves: isLinked };
    const first = await hire.send(write);
    const outcome = (await namesDeletedCard(first, record.city)) ? await hire.send(write) : first;
    if (outcome.kind === "accepted") unlinked.delete(interviewId);
    if (!isFailed(outcome) || outcome.reply.ok !== true) return outcome;
    unlinked.set(interviewId, { id: asText(asRecord(outcome.reply.employee).id), first: body.id ? undefined : record });
    const reason = asText(asRecord(outcome.reply.hiringLink).error);
    return { ...outcome, message: reason || "Сотрудник сохранён, но связь с собеседованием не создана" };
  }

  return async function saveEmployee(standing: Standing, fields: EmployeeFields): Promise<Outcome> {
    const { id, baseline, interviewId, creationKey } = standing;
    const body: EmployeeRecord = { ...fields, ...(id && { id }) };
    // Somebody's card from before may also be put right without hiring them.
    if (interviewId && !closesAccess(standing, fields)) return sendHire(body, standing);
    const roster = await leasedRoster(standing.city).catch(() => undefined);
    const offline = offlineRoad(standing, fields, roster);
    const write = { path: PATH, about: entityKeyOf(standing), key: id ? undefined : creationKey };
    if (!id && !offline) return save.send({ ...write, body, listed: listedCard(standing, fields, roster) });
    // A direct edit is held to its baseline too, or it would undo what a colleague saved meanwhile.
    return save.send(
      offline ? { ...write, body, offline } : { ...write, body: { ...body, expectedCurrent: baseline } },
    );
  };
}
