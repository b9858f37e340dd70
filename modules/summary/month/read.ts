import type { Host } from "../../../contracts/host";
import type { ByDate } from "../../../contracts/receipts";
import type { Reply } from "../../../contracts/reply";
import { waitAtMost } from "../../../lib/async";
import { SIDE_LIMIT_MS, withQuery } from "../../../lib/net/api";
import { createRead, type Read } from "../../../lib/screen/read";
import { type Month, parseMonth, UNAVAILABLE } from "./model";

export interface PairingRequest {
  city: string;
  month: string;
  /** The month is the device's copy: only a copy of the payouts may go with it. */
  isSaved: boolean;
  /** Fires at the month's deadline, and when a newer read takes over. */
  signal: AbortSignal;
}

/** The regional manager's amounts that were read together with a month. */
export interface Pairing {
  amounts: ByDate<number>;
  /** They are the device's copy of that time. */
  savedAt?: number;
}

interface MonthReadOptions {
  month(): string;
  /** A request leaves: what it brings may lack every later change. */
  onAsk(): void;
  /** Nothing when the payouts could not be read. */
  pair(request: PairingRequest): Promise<Pairing | undefined>;
  readAhead(): Month | undefined;
  onData(data: Month | undefined): void;
  onNews(): void;
}

export const MONTH_LIMIT_MS = 20_000;

export function monthUrl(city: string, month: string): string {
  return withQuery("/api/summary", { city, month });
}

function isPastMoment(value: unknown): boolean {
  return typeof value === "number" && value > 0 && value <= Date.now();
}

export function createMonthRead(host: Host, options: MonthReadOptions): Read<Month> {
  const { month, onAsk, pair, readAhead, onData, onNews } = options;
  /** They leave together with the month, and are waited for only where its reply is the server's. */
  const payouts = new WeakMap<AbortSignal, Promise<Pairing | undefined>>();
  const ask = (signal: AbortSignal, isSaved: boolean) =>
    pair({ city: host.city.code(), month: month(), isSaved, signal });
  /** The last month with what was added to it. Most reads bring both again, and the same record is not written out again. */
  let joined: { reply: Reply; added: string; whole: Reply } | undefined;

  function join(reply: Reply, addition: Reply): Reply {
    const added = JSON.stringify(addition);
    if (joined?.reply !== reply || joined.added !== added) joined = { reply, added, whole: { ...reply, ...addition } };
    return joined.whole;
  }

  /** Nothing on screen contradicts a month without them: its own shares are better than an empty page. */
  const canLackPayouts = () => !read.data || read.data.lacksPayouts === true;

  /** Figures of two different moments are never mixed: a copy beside a fresh reply keeps the month's own shares. */
  async function withPayouts(reply: Reply, signal: AbortSignal): Promise<Reply> {
    const isSaved = "offlineSavedAt" in reply;
    if (isSaved && !isPastMoment(reply.offlineSavedAt)) throw new Error("Некорректная дата сохранённой сводной");
    signal.throwIfAborted();
    const asked = isSaved ? ask(signal, true) : payouts.get(signal);
    const pairing = await (canLackPayouts() ? waitAtMost(asked, SIDE_LIMIT_MS) : asked);
    signal.throwIfAborted();
    if (isSaved) return pairing?.savedAt ? join(reply, { regionalAmounts: pairing.amounts }) : reply;
    if (!pairing && canLackPayouts()) return join(reply, { lacksPayouts: true });
    if (!pairing) throw new Error("Не удалось сверить начисление регионалу. Показаны предыдущие данные.");
    return join(reply, pairing.savedAt ? { offlineSavedAt: pairing.savedAt } : { regionalAmounts: pairing.amounts });
  }

  const read: Read<Month> = createRead(host, {
    url: () => (host.state.summaryCity ? monthUrl(host.city.code(), month()) : undefined),
    async alongside(signal) {
      onAsk();
      payouts.set(signal, ask(signal, false));
      return {};
    },
    complete: withPayouts,
    parse: (reply) => parseMonth(reply, host.city.code(), month()),
    readAhead,
    paint: onData,
    onNews,
    paintsOnOpening: true,
    failure: UNAVAILABLE,
    limitMs: MONTH_LIMIT_MS,
    timeoutText: "Месяц не ответил за 20 секунд. Повтори загрузку.",
  });
  return read;
}
