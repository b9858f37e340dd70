// A city's sources and recruiters. They are kept by city and person, so no form is ever filled from another city's.
import type { HiringRecruiter, HiringSource } from "../../../contracts/hiring";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { actingProfile } from "../../../lib/acting-profile";
import { exchange, withQuery } from "../../../lib/net/api";
import { asRecords, asText, errorMessage } from "../../../lib/parse";
import { hiringTransport } from "../reads/transport";
import { boolField, normalizeRecruiter, normalizeSource } from "./rows";

/**
 * Sources and recruiters come from two requests and fail separately, hence two error fields: one
 * half can be current while the other still shows what was read earlier.
 */
export interface CityCatalog {
  city: string;
  /** In their order, the switched-off ones too. */
  sources: HiringSource[];
  recruiters: HiringRecruiter[];
  /**
   * False until a read of the sources has granted it.
   */
  canEdit: boolean;
  /** 20 when a queued interview may carry the SMS boxes. */
  smsCreateContract: number | null;
  /** Empty after a good read. What was read before stays. */
  error: string;
  recruitersError: string;
}

export interface Catalog {
  /** Of the current city unless one is named. It waits for a running read, and never rejects: see `error`. */
  load(options?: { city?: string; force?: boolean }): Promise<CityCatalog>;
  /** What has been read so far. */
  held(city?: string): CityCatalog | undefined;
  /** The next `load` reads again. */
  outdate(): void;
}

/**
 * Being stale is kept apart from being absent: with isFresh off the next load asks again, while
 * the old catalogue can still be shown. running is the latest read under way.
 */
interface Slot {
  catalog?: CityCatalog;
  isFresh?: boolean;
  running?: Promise<CityCatalog>;
}

/**
 * Rows without a code are dropped. The rest are ordered by sortOrder and, where that is equal, by
 * label under Russian rules. The SMS contract counts only as the number 20; the string "20" gives
 * null. The empty error clears one left by an earlier failure.
 */
function sourcesIn(reply: Reply): Partial<CityCatalog> {
  const sources = asRecords(reply.sources ?? reply.items)
    .map(normalizeSource)
    .filter(({ code }) => code)
    .sort((a, b) => a.sortOrder - b.sortOrder || a.label.localeCompare(b.label, "ru"));
  const smsCreateContract = reply.offlineCreateSmsContract === 20 ? 20 : null;
  return { sources, canEdit: boolField(reply.canEdit), smsCreateContract, error: "" };
}

/**
 * Rows without an employee id are dropped. The reply's own employee id is passed along so that the
 * person's own row can be marked.
 */
function recruitersIn(reply: Reply): Partial<CityCatalog> {
  const recruiters = asRecords(reply.recruiters ?? reply.items)
    .map((row) => normalizeRecruiter(row, asText(reply.currentEmployeeId)))
    .filter(({ employeeId }) => employeeId);
  return { recruiters, recruitersError: "" };
}

export function createCatalog(host: Pick<Host, "state" | "city" | "transport">): Catalog {
  const transport = hiringTransport(host);
  const slots = new Map<string, Slot>();

  // The acting person's id and admin flag are part of the key, so after a change of person the
  // lookup lands in another slot and does not show what the previous one was allowed to see. A
  // missing slot is created on the spot.
  function slotOf(city: string): Slot {
    const key = JSON.stringify([actingProfile()?.id, actingProfile()?.is_admin, city]);
    const slot = slots.get(key) ?? {};
    slots.set(key, slot);
    return slot;
  }

  async function ask(path: string, city: string, failure: string): Promise<Reply> {
    const { response, reply } = await exchange(transport, path, { cache: "no-store" });
    // The reply has to name the city that was asked for; an answer for another city is treated as
    // a failure like any other.
    if (!response.ok || reply.ok !== true || reply.city !== city) throw new Error(reply.error || failure);
    return reply;
  }

  // The two requests run side by side, and each turns its own failure into an error field, so one
  // failing neither rejects the whole nor discards the other.
  async function read(city: string, before: CityCatalog | undefined): Promise<CityCatalog> {
    const [sources, recruiters] = await Promise.all([
      ask(withQuery("/api/hiring/sources", { city, includeDisabled: "1" }), city, "Не удалось загрузить каталог").then(
        sourcesIn,
        (error) => ({ error: errorMessage(error, "Каталог недоступен") }),
      ),
      ask(withQuery("/api/hiring/recruiters", { city }), city, "Не удалось загрузить рекрутёров").then(
        recruitersIn,
        (error) => ({ recruitersError: errorMessage(error, "Рекрутёры недоступны") }),
      ),
    ]);
    const empty = { sources: [], recruiters: [], canEdit: false, smsCreateContract: null };
    // Later spreads win: blanks, then what was held, then the news. If the sources fail after five
    // were read before, those five and canEdit stay and only error changes, while the recruiters
    // are still updated.
    return { city, ...empty, error: "", recruitersError: "", ...before, ...sources, ...recruiters };
  }

  function load({ city = host.city.code(), force = false } = {}): Promise<CityCatalog> {
    const slot = slotOf(city);
    // Callers that arrive during a read share its promise. A forced load skips this and the
    // freshness test, and starts a read of its own.
    if (!force && slot.running) return slot.running;
    if (!force && slot.catalog && slot.isFresh) return Promise.resolve(slot.catalog);
    const running: Promise<CityCatalog> = read(city, slot.catalog).then((catalog) => {
      // A forced load may have started after this read, and an older answer must not overwrite a
      // newer one. The earlier caller is then given the newer read, or its result if that has
      // already finished.
      if (slot.running !== running) return slot.running ?? slot.catalog ?? catalog;
      // The result counts as fresh only if both halves were read; after a partial failure the next
      // load tries again.
      Object.assign(slot, { catalog, isFresh: !catalog.error && !catalog.recruitersError, running: undefined });
      return catalog;
    });
    slot.running = running;
    return running;
  }

  return {
    load,
    // Looks without sending a request; for a city that was not read yet it gives undefined.
    held: (city = host.city.code()) => slotOf(city).catalog,
    outdate() {
      // The slots of all cities and persons are marked, and their catalogues stay available for
      // display.
      for (const slot of slots.values()) slot.isFresh = false;
    },
  };
}
