// The office's rent saves itself, one request per city at a time, and never over a newer version unseen.
import type { AdminCity, OfficeRent } from "../../contracts/cities";
import type { Host } from "../../contracts/host";
import { paintText } from "../../lib/dom/paint";
import { asNumber, asRecord } from "../../lib/parse";
import { readMoney } from "../../lib/screen/money-field";
import { isFailed } from "../../lib/screen/outcome";
import { parseConnection } from "./record";
import type { CityWrites } from "./writes";

const CITY_OFFICE_RENT_SAVE_DELAY_MS = 800;
const MOST = 10_000_000;

type Tone = "dirty" | "saving" | "saved" | "error";

interface Job {
  row: HTMLElement;
  timer?: ReturnType<typeof setTimeout>;
  inFlight?: Promise<boolean>;
  isDirty: boolean;
  isConflicted: boolean;
  /** The version that the fields stand on; a conflict brings the newer one. */
  revision: number;
}

const fieldIn = (row: HTMLElement, name: string) => row.querySelector<HTMLInputElement>(`.city-rent-${name}`);

/** Null for an empty field, NaN for a text that is no sum. */
function amountIn(row: HTMLElement, name: string): number | null {
  const text = fieldIn(row, name)?.value ?? "";
  if (!text.trim()) return null;
  const typed = readMoney(text);
  return "amount" in typed ? typed.amount : Number.NaN;
}

function snapshotOf(row: HTMLElement): Omit<OfficeRent, "revision"> | string {
  const dayText = fieldIn(row, "day")?.value.trim() ?? "";
  const day = dayText ? Number(dayText) : null;
  const [amount, deposit] = [amountIn(row, "amount"), amountIn(row, "deposit") ?? 0];
  const enabled = fieldIn(row, "on")?.checked === true;
  if (day !== null && !(Number.isInteger(day) && day >= 1 && day <= 31)) return "Число оплаты — от 1 до 31";
  if (amount !== null && !(amount > 0 && amount <= MOST)) return "Сумма аренды должна быть больше 0";
  if (!(deposit >= 0 && deposit <= MOST)) return "Залог — число от 0 до 10 млн";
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

  function tell({ row }: Job, tone: Tone, text: string): void {
    const status = row.querySelector<HTMLElement>(".city-rent-status");
    if (status) status.dataset.tone = tone;
    paintText(status, text);
  }

  async function save(id: string, job: Job, isAsked: boolean): Promise<boolean> {
    const city = cities.find(id);
    const rent = snapshotOf(job.row);
    if (!city || typeof rent === "string") {
      const problem = typeof rent === "string" ? rent : "Город не найден";
      tell(job, "error", problem);
      if (isAsked) host.toast(problem, "warn");
      return false;
    }
    job.isDirty = false;
    tell(job, "saving", "Сохраняю…");
    const outcome = await writes.send(city, {
      method: "PATCH",
      body: { office_rent: { ...rent, revision: job.revision } },
    });
    if (isFailed(outcome)) {
      const { current } = outcome.reply as { current?: unknown };
      if (outcome.status === 409 && current) {
        Object.assign(job, { isConflicted: true, revision: asNumber(asRecord(current).revision) });
      }
      job.isDirty = true;
      tell(job, "error", "Не сохранено");
      host.toast(outcome.message, "error");
      return false;
    }
    if (!job.isDirty) {
      tell(job, "saved", "Сохранено");
      jobs.delete(id);
    }
    if (outcome.kind === "accepted") {
      const { reply } = outcome;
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
    if (job.inFlight) {
      await job.inFlight;
      return jobs.get(id)?.isDirty ? flush(id) : !jobs.has(id);
    }
    if (job.isConflicted) {
      tell(job, "error", "Проверь изменения");
      return false;
    }
    job.inFlight = save(id, job, isAsked);
    const isSaved = await job.inFlight;
    job.inFlight = undefined;
    return isSaved && job.isDirty ? flush(id) : isSaved;
  }

  function queue(control: Element, { immediate = false } = {}): Promise<boolean> {
    const row = control.closest<HTMLElement>(".city-row");
    const id = row?.dataset.id;
    if (!row || !id) return Promise.resolve(false);
    const job: Job = jobs.get(id) ?? {
      row,
      isDirty: false,
      isConflicted: false,
      revision: cities.find(id)?.rent_revision ?? 0,
    };
    jobs.set(id, job);
    if (control.matches(".city-rent-on")) {
      const isOn = (control as HTMLInputElement).checked;
      for (const name of ["day", "amount"]) fieldIn(row, name)?.toggleAttribute("disabled", !isOn);
      if (isOn && !fieldIn(row, "day")?.value) fieldIn(row, "day")?.focus();
    }
    // A new edit is the person's word that it may replace the newer version, which they have been told of.
    Object.assign(job, { row, isDirty: true, isConflicted: false });
    clearTimeout(job.timer);
    tell(job, "dirty", immediate ? "Сохраняю…" : "Есть изменения");
    if (immediate) return flush(id, true);
    job.timer = setTimeout(() => void flush(id), CITY_OFFICE_RENT_SAVE_DELAY_MS);
    return Promise.resolve(true);
  }

  const flushAll = async () => (await Promise.all([...jobs.keys()].map((id) => flush(id)))).every(Boolean);
  document.addEventListener("visibilitychange", () => document.hidden && void flushAll(), { signal: host.signal });

  return { queue, flushAll, isUnsaved: (id: string) => jobs.has(id) };
}
