// One city has trouble with its bots, so that the attention board can be tried.
import { addDaysIso } from "../../../lib/domain/dates";
import { type City, timestamp } from "../../ground/world";
import { dayOf, momentOn } from "../days";
import type { Delivery, GuardedCheck } from "../records";

/**
 * Compared with the zero-based city.seed.index, so it picks the second city; for the others both
 * seeds return an empty list.
 */
const TROUBLED_CITY = 1;

/** In the morning nobody has taken anything yet: only strangers write to the bots, and what came late is still there. */
function canHaveCome(city: City, { employeeId, businessDate = city.seed.today }: Partial<Delivery | GuardedCheck>) {
  // An entry without an employeeId passes at any hour, and so does one of an earlier business
  // date. The rest wait until today has at least one check. An entry that leaves its businessDate
  // out counts as today's, the same default that the finished records get. ISO dates compare
  // correctly as strings.
  return !employeeId || businessDate < city.seed.today || dayOf(city, city.seed.today).checks.length > 0;
}

function minutesAgo({ world }: City, minutes: number): string {
  // Counted back from the start of the world, not from the current clock. A negative number gives
  // a time ahead: -5 is five minutes after the start, which the waiting retry uses as its next
  // attempt.
  return timestamp(world.startedAt - minutes * 60_000);
}

export function seedDeliveries(city: City): Delivery[] {
  const { index: place, today } = city.seed;
  if (place !== TROUBLED_CITY) return [];
  const [first, second] = city.employees;
  const yesterday = addDaysIso(today, -1);
  const deliveries: Partial<Delivery>[] = [
    {
      employee: first?.fullName,
      employeeId: first?.id,
      amount: 900,
      status: "conflict",
      businessDate: yesterday,
      eventAt: timestamp(momentOn(city, yesterday, "22:40")),
      lastError: "Чек пришёл после закрытия дня",
    },
    {
      employee: second?.fullName,
      employeeId: second?.id,
      amount: 650,
      status: "paused",
      lastError: "CRM не ответила вовремя",
    },
    { amount: 1200, status: "quarantine", source: "vk", chatId: "", lastError: "Отправитель не распознан" },
    {
      employee: second?.fullName,
      employeeId: second?.id,
      amount: 500,
      status: "retry",
      nextAttemptAt: minutesAgo(city, -5),
    },
  ];
  // Filtered before numbering, so ids and message ids have no gaps. With no checks today, the
  // conflict of yesterday and the unrecognised sender remain, as ids 1 and 2.
  const arrived = deliveries.filter((delivery) => canHaveCome(city, delivery));
  // The spread comes last, so what an entry states wins over these defaults. With all four
  // present, the second to the fourth came 25, 20 and 15 minutes before the start, while the first
  // keeps its own time of yesterday.
  return arrived.map((delivery, index) => ({
    id: index + 1,
    city: city.code,
    employee: "",
    employeeId: "",
    amount: 0,
    status: "pending",
    source: "telegram",
    eventAt: minutesAgo(city, 30 - index * 5),
    businessDate: today,
    chatId: "-1005550001",
    messageId: String(4100 + index),
    attempts: 3,
    lastAttemptAt: minutesAgo(city, 2),
    nextAttemptAt: "",
    checkId: "",
    recordedDate: "",
    lastError: "",
    note: "",
    revision: 1,
    ...delivery,
  }));
}

export function seedGuardedChecks(city: City): GuardedCheck[] {
  const { index: place, today } = city.seed;
  if (place !== TROUBLED_CITY) return [];
  const [first] = city.employees;
  // Undefined while today has no checks; the guarded event that points at a recorded check is then
  // left out.
  const recorded = dayOf(city, today).checks.at(-1);
  const hasty = { employeeName: first?.fullName, employeeId: first?.id, reasons: ["more_than_5_checks_in_60s"] };
  const guarded: Partial<GuardedCheck>[] = [
    { ...hasty, amount: 700 },
    { ...hasty, amount: 450 },
    { identityDisplay: "Гость 4417", identity: { kind: "vk_id", value: "4417" }, channel: "vk", amount: 1500 },
  ];
  // Amount and person are copied from the real check and its id is kept as canonicalCheckId, so
  // the event and the check agree.
  if (recorded) {
    const { id: canonicalCheckId, employeeId, employeeName, amount } = recorded;
    const identity = { kind: "telegram_username", value: employeeId };
    guarded.push({
      canonicalCheckId,
      employeeId,
      employeeName,
      amount,
      identity,
      reasons: ["missing_numeric_identity"],
    });
  }
  // With no checks today just the guest is left, and gets the key that ends in guard:1.
  const arrived = guarded.filter((event) => canHaveCome(city, event));
  return arrived.map((event, index) => ({
    eventKey: `${city.code}:guard:${index + 1}`,
    city: city.code,
    employeeId: "",
    employeeName: "",
    identityDisplay: "",
    identity: { kind: "telegram_id", value: "5550001" },
    amount: 0,
    reasons: ["identity_unknown"],
    channel: "telegram",
    canonicalCheckId: "",
    blockedUntil: "",
    businessDate: today,
    sourceEventAt: minutesAgo(city, 12 - index),
    ...event,
  }));
}
