// The office's rent saves itself, one request per city at a time, and never over a newer version unseen.
import type { AdminCity, OfficeRent } from "../../contracts/cities";
import type { Host } from "../../contracts/host";
import { paintText } from "../../lib/dom/paint";
import { asNumber, asRecord } from "../../lib/parse";
import { readMoney } from "../../lib/screen/money-field";
import { isFailed } from "../../lib/screen/outcome";
import { createSharedFields, type SharedFields } from "../../lib/screen/shared-fields";
import { changeIn, type Texts } from "../../lib/screen/theirs";
import { parseConnection } from "./record";
import type { CityWrites } from "./writes";

/**
 * Each new edit restarts this wait, so a burst of typing ends in one request, 800 ms after the
 * last queued change.
 */
const CITY_OFFICE_RENT_SAVE_DELAY_MS = 800;
/**
 * Inclusive ceiling for both the rent and the deposit: 10,000,000 passes, 10,000,001 is refused.
 */
const MOST = 10_000_000;

type Tone = "dirty" | "saving" | "saved" | "error";

/**
 * Lives in the map from the first queued edit until a save leaves nothing newer behind, so a job
 * being there is what counts as unsaved.
 */
interface Job {
  row: HTMLElement;
  shared: SharedFields;
  timer?: ReturnType<typeof setTimeout>;
  inFlight?: Promise<boolean>;
  /**
   * Lowered just before a request and raised by any edit during it, which is how typing that the
   * request did not carry is noticed.
   */
  isDirty: boolean;
  /** What stood in the fields when a colleague's values came beside them: only another text, or a press, goes over those. */
  disputed?: string;
  /** The version that the fields stand on; a conflict brings the newer one. */
  revision: number;
}

const fieldIn = (row: HTMLElement, name: string) => row.querySelector<HTMLInputElement>(`.city-rent-${name}`);

/** Null for an empty field, NaN for a text that is no sum. */
function amountIn(row: HTMLElement, name: string): number | null {
  // A field that the row lacks reads the same as an empty one.
  const text = fieldIn(row, name)?.value ?? "";
  if (!text.trim()) return null;
  const typed = readMoney(text);
  return "amount" in typed ? typed.amount : Number.NaN;
}

type Shown = Pick<AdminCity, "rent_enabled" | "rent_day" | "rent_amount" | "rent_address" | "rent_deposit">;

function textsOf(rent: Shown): Texts {
  const { rent_enabled: isOn, rent_day: day, rent_amount: amount, rent_address: address, rent_deposit: deposit } = rent;
  const texts = { on: isOn ? "on" : "", day, amount, address, deposit };
  return Object.fromEntries(Object.entries(texts).map(([name, value]) => [`rent-${name}`, String(value)]));
}

/**
 * The day and the sum follow the checkbox, while the address and the deposit stay open. Disabled
 * fields keep their values, and snapshotOf still reads them.
 */
function syncEnabled(row: HTMLElement): void {
  const isOn = fieldIn(row, "on")?.checked === true;
  for (const name of ["day", "amount"]) fieldIn(row, name)?.toggleAttribute("disabled", !isOn);
}

/**
 * A zero or null is shown as an empty field; for the deposit, amountIn then gives null and
 * snapshotOf turns that back into 0. Setting values from code fires no input event, so this queues
 * no save.
 */
function show(row: HTMLElement, { enabled, ...values }: OfficeRent): void {
  for (const [name, value] of Object.entries(values)) Object.assign(fieldIn(row, name) ?? {}, { value: value || "" });
  Object.assign(fieldIn(row, "on") ?? {}, { checked: enabled });
}

/**
 * Gives either the values to send or, as a string, the reason they can't go; save tells the two
 * apart by type.
 */
function snapshotOf(row: HTMLElement): Omit<OfficeRent, "revision"> | string {
  const dayText = fieldIn(row, "day")?.value.trim() ?? "";
  const day = dayText ? Number(dayText) : null;
  // Only null falls back to 0 here: an unreadable deposit stays NaN and is refused below.
  const [amount, deposit] = [amountIn(row, "amount"), amountIn(row, "deposit") ?? 0];
  const enabled = fieldIn(row, "on")?.checked === true;
  // The conditions are written as a negated range so that NaN fails too: "abc" and "5.5" are
  // refused, "31" passes, and an empty day stays null.
  if (day !== null && !(Number.isInteger(day) && day >= 1 && day <= 31)) return "Число оплаты — от 1 до 31";
  if (amount !== null && !(amount > 0 && amount <= MOST)) return "Сумма аренды должна быть больше 0";
  if (!(deposit >= 0 && deposit <= MOST)) return "Залог — число от 0 до 10 млн";
  // With reminders off, a missing day or sum is allowed and goes out as null.
  if (enabled && (day === null || amount === null)) return "Для напоминаний укажи число и сумму";
  return { enabled, day, amount, address: fieldIn(row, "address")?.value.trim() ?? "", deposit };
}

interface Cities {
  find(id: string): AdminCity | undefined;
  /** Its row as the server has it now: the next edit stands on that. */
  saved(city: AdminCity): void;
}

export function createRentSaver(host: Host, writes: CityWrites, cities: Cities) {
  const jobs = new Map<string, Job>();
  // Keyed by the element, so a redrawn row gets fresh shared fields and those of a removed one can
  // be collected.
  const known = new WeakMap<HTMLElement, SharedFields>();

  function sharedIn(row: HTMLElement): SharedFields {
    const place = row.querySelector<HTMLElement>("[data-city-rent-fields]") ?? row;
    const shared = known.get(place) ?? createSharedFields(place, host.signal);
    known.set(place, shared);
    return shared;
  }

  const typedIn = ({ shared }: Job) => JSON.stringify(shared.texts());

  function tell({ row, disputed }: Job, tone: Tone, text: string): void {
    row.querySelector("[data-city-rent-keep]")?.toggleAttribute("hidden", disputed === undefined);
    const status = row.querySelector<HTMLElement>(".city-rent-status");
    if (status) status.dataset.tone = tone;
    paintText(status, text);
  }

  // Sends what the fields hold now. A conflict that leaves no choice to make is repeated inside
  // the same promise, so whoever waits on inFlight waits for the repeat as well.
  async function save(id: string, job: Job, isAsked: boolean): Promise<boolean> {
    const city = cities.find(id);
    const rent = snapshotOf(job.row);
    if (!city || typeof rent === "string") {
      const problem = typeof rent === "string" ? rent : "Город не найден";
      tell(job, "error", problem);
      // A delayed save puts a half-typed value in the status line alone; the toast is for a save
      // somebody pressed for.
      if (isAsked) host.toast(problem, "warn");
      return false;
    }
    // Must come before the wait: lowered afterwards, it would wipe the mark of an edit made during
    // the request.
    job.isDirty = false;
    tell(job, "saving", "Сохраняю…");
    // Taken before the wait, since the fields may hold newer text by the time the answer is
    // settled.
    const sent = job.shared.texts();
    const outcome = await writes.send(city, {
      method: "PATCH",
      body: { office_rent: { ...rent, revision: job.revision } },
    });
    job.shared.settle(sent, outcome.kind);
    if (isFailed(outcome)) {
      const { current } = outcome.reply as { current?: OfficeRent };
      if (outcome.status === 409 && current) {
        // With the job on revision 4 and the server on 5, the next request carries 5, whether it
        // is the repeat below or a later press.
        job.revision = current.revision;
        job.shared.meet(() => show(job.row, current), changeIn(outcome.reply));
        syncEnabled(job.row);
        // The colleague has changed other fields, and those show their values now.
        if (!job.row.querySelector("[data-take-theirs]")) return save(id, job, isAsked);
        // Recorded after the newer values were shown, so it matches the fields as the user now
        // sees them.
        job.disputed = typedIn(job);
      }
      // The job stays for another attempt, but no timer is set: the next edit, press or flushAll
      // sends it.
      job.isDirty = true;
      tell(job, "error", "Не сохранено");
      host.toast(outcome.message, "error");
      return false;
    }
    // After an edit during the request, the job and its "changed" status remain, and flush goes
    // round again.
    if (!job.isDirty) {
      tell(job, "saved", "Сохранено");
      jobs.delete(id);
    }
    if (outcome.kind === "accepted") {
      const { reply } = outcome;
      // A job still dirty is sent again at once and has to stand on the revision that this save
      // produced.
      job.revision = asNumber(asRecord(reply.rent).revision, job.revision);
      cities.saved(parseConnection(reply, city));
    }
    return true;
  }

  /** True when nothing is left unsaved. */
  async function flush(id: string, isAsked = false): Promise<boolean> {
    const job = jobs.get(id);
    if (!job) return true;
    clearTimeout(job.timer);
    // A second caller starts no parallel request. It waits, then sends again if the job is dirty;
    // otherwise the answer is whether the job has gone.
    if (job.inFlight) {
      await job.inFlight;
      return jobs.get(id)?.isDirty ? flush(id) : !jobs.has(id);
    }
    if (job.disputed !== undefined) {
      tell(job, "error", "Проверь изменения");
      return false;
    }
    job.inFlight = save(id, job, isAsked);
    const isSaved = await job.inFlight;
    job.inFlight = undefined;
    // Goes round again only after a success, so a failing request does not repeat itself
    // endlessly.
    return isSaved && job.isDirty ? flush(id) : isSaved;
  }

  function begin(id: string, row: HTMLElement): Job {
    const city = cities.find(id);
    const job = { row, shared: sharedIn(row), isDirty: false, revision: city?.rent_revision ?? 0 };
    // The first key is in its field already.
    if (city) job.shared.begin(textsOf(city));
    jobs.set(id, job);
    return job;
  }

  // For a delayed save, true means no more than that it is scheduled; with `immediate`, it is the
  // result of the flush.
  function queue(control: Element, { immediate = false } = {}): Promise<boolean> {
    const row = control.closest<HTMLElement>(".city-row");
    const id = row?.dataset.id;
    if (!row || !id) return Promise.resolve(false);
    const job = jobs.get(id) ?? begin(id, row);
    // Leaving the field is no answer to a colleague's value that has just come.
    if (job.disputed === typedIn(job)) return Promise.resolve(false);
    if (control.matches(".city-rent-on")) {
      syncEnabled(row);
      if (fieldIn(row, "on")?.checked && !fieldIn(row, "day")?.value) fieldIn(row, "day")?.focus();
    }
    // The row is taken anew, since the list may have been redrawn since the job began. New text
    // also ends the dispute.
    Object.assign(job, { row, isDirty: true, disputed: undefined });
    clearTimeout(job.timer);
    tell(job, "dirty", immediate ? "Сохраняю…" : "Есть изменения");
    if (immediate) return flush(id, true);
    job.timer = setTimeout(() => void flush(id), CITY_OFFICE_RENT_SAVE_DELAY_MS);
    return Promise.resolve(true);
  }

  // With no jobs the list is empty, and `every` gives true: nothing is unsaved.
  const flushAll = async () => (await Promise.all([...jobs.keys()].map((id) => flush(id)))).every(Boolean);
  // A hidden page may never come back, so pending edits go out without waiting for their timers.
  document.addEventListener("visibilitychange", () => document.hidden && void flushAll(), { signal: host.signal });

  // Lifting the dispute lets the same text go out on the revision taken from the conflict, and so
  // over the colleague's values.
  function keepMine(button: Element): Promise<boolean> {
    const id = button.closest<HTMLElement>(".city-row")?.dataset.id ?? "";
    const job = jobs.get(id);
    if (job) job.disputed = undefined;
    return flush(id, true);
  }

  return { queue, keepMine, flushAll, isUnsaved: (id: string) => jobs.has(id) };
}
