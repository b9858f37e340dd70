/*
 * Serves the list of a person's own reminders and the writes that create, edit, toggle and delete
 * them. A write on an existing reminder finds it with `ownReminder`, lets `guard` compare the
 * state that the client expects with the stored one, and then changes the record in the world's
 * shared list. The operation from `command` describes the same write for the offline protocol,
 * with its receipt and conflict code. The firing work exported at the end changes the same
 * records.
 */
import type { RemindersReply, ReminderWriteReply } from "../../contracts/reminders";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { isCalendarDate } from "../../lib/domain/dates";
import { asRecord, asText } from "../../lib/parse";
import { randomHex } from "../ground/bytes";
import type { Call } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readChoice, readText, readTime, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { settleNotice } from "../ground/notifications";
import type { Operation } from "../ground/offline/operation";
import { isStaff, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { firing, firingKey } from "./firing";
import { type Reminder, remindersOf, reminderView, stateOf } from "./records";
import { momentOf, nextAfter, type Schedule } from "./schedule";

const KINDS = ["once", "daily", "weekly", "monthly", "interval"] as const;
/**
 * 14 hours either way.
 */
const MOST_OFFSET_MIN = 840;
const CONFLICT = "REMINDER_CONFLICT";

type Target = { city: null; reminder?: Reminder };

/**
 * Another person's reminder stays undefined just like a missing one, so both end as 404 in
 * `demandReminder`.
 */
function ownReminder({ world, account, input }: Call): Target {
  return { city: null, reminder: remindersOf(world).find(({ id, owner }) => id === input.id && owner === account) };
}

function demandReminder({ reminder }: Target): Reminder {
  if (!reminder) throw new Refusal(404, "Напоминание не найдено");
  return reminder;
}

/** What a person has set. Every firing moves the next time of what repeats and the count, and the last one switches off. */
function settingsOf({ nextFireUtc, countLeft, enabled, ...settings }: Body, isOver: boolean): Body {
  // An expected count of 5 equals a stored 4 here, since both give `isLimited: true`, while
  // limited against unlimited differs. A single one's next time was chosen by the person, so it
  // stays in the comparison.
  return {
    ...settings,
    isLimited: countLeft !== null,
    ...(settings.kind === "once" && { nextFireUtc }),
    ...(!isOver && { enabled }),
  };
}

/**
 * Without an expected state the write goes on unchecked. With one, a missing reminder is a
 * conflict too, so changing a deleted reminder gives 409 before `demandReminder` can answer 404.
 */
function guard({ body }: { body: Body }, { reminder }: Target): void {
  if (body.expectedCurrent === undefined) return;
  const [present, expected] = [reminder && { ...stateOf(reminder) }, asRecord(body.expectedCurrent)];
  // Taken from the stored reminder for both sides, so `enabled` is dropped from both or from
  // neither.
  const isOver = reminder?.isOver === true;
  if (present && isCanonicallyEqual(settingsOf(present, isOver), settingsOf(expected, isOver))) return;
  throw conflict("Напоминание изменено на сервере", { code: CONFLICT });
}

function command(name: "create" | "edit" | "toggle" | "delete"): Operation<Target> {
  return {
    name: `reminder.${name}`,
    protocol: 1,
    entityKey: ({ reminder }) => reminder?.id ?? "",
    baseline: ({ reminder }) => (reminder ? stateOf(reminder) : null),
    conflictCode: CONFLICT,
    // The whole state moves with every firing, so `guard` compares what a person has set.
    marks: () => ({}),
    // Takes the id from the reply and not from the target, which has no reminder when one is
    // created.
    receipt: ({ operation, body, reply }) => ({
      offlineReceipt: {
        operation,
        clientKey: body.clientKey,
        actorRef: body.expectedActorId,
        reminderId: reply.id,
      },
    }),
  };
}

/** Only what the kind needs: the form sends the other fields as they happen to stand. */
function readSchedule(input: Body): Schedule {
  const kind = readChoice(input.kind, "Повтор", KINDS);
  // The other two kinds need no time of day: an interval counts from its last firing, and a single
  // one keeps its moment in `nextAt`.
  const hasTime = kind === "daily" || kind === "weekly" || kind === "monthly";
  return {
    kind,
    timeHm: hasTime ? readTime(input.timeHm) : "",
    weekday: kind === "weekly" ? readWhole(input.weekday, "День недели", 0, 6) : null,
    monthDay: kind === "monthly" ? readWhole(input.monthDay, "Число месяца", 1, 31) : null,
    intervalMin: kind === "interval" ? readWhole(input.intervalMin, "Интервал", 1) : null,
    tzOffsetMin: readWhole(input.tzOffsetMin, "Часовой пояс", -MOST_OFFSET_MIN, MOST_OFFSET_MIN),
  };
}

/** A single reminder whose time has passed on its way here fires at once. */
function readMoment(value: unknown, schedule: Schedule): number {
  const local = asText(value).replace("T", " ");
  // The pattern below lets a time such as 25:00 through; it parses to NaN and is refused by that.
  const moment = momentOf(local, schedule);
  if (!isCalendarDate(local.slice(0, 10)) || !/^.{10} \d\d:\d\d$/.test(local) || Number.isNaN(moment))
    throw new Refusal(400, "Укажи дату и время напоминания");
  return moment;
}

function readReminder({ world, input }: Call) {
  const text = readText(input.text, "Текст напоминания", 400).trim();
  // Measured after trimming, so spaces alone are refused.
  if (text.length < 2) throw new Refusal(422, "Введи текст напоминания");
  const schedule = readSchedule(input);
  const isOnce = schedule.kind === "once";
  const nextAt = isOnce ? readMoment(input.onceLocal, schedule) : nextAfter(schedule, world.now());
  // 0, null and a missing count all mean no limit and are stored as null, which `fire` does not
  // count down.
  const countLeft = isOnce ? null : readWhole(input.count ?? 0, "Повторы") || null;
  return { ...schedule, text, nextAt, countLeft, enabled: true, isOver: false };
}

/** What is over has no next time: it needs a new date or a new count first. */
function toggle(reminder: Reminder, enabled: boolean, now: number): void {
  if (enabled && reminder.isOver)
    throw new Refusal(422, "Это напоминание уже сработало. Измени время или число повторов");
  // What repeats may have a next time that passed while it was off; counting from now keeps it
  // from firing at once. One that is already on keeps its time, so a repeated request does not
  // begin an interval anew. The old `enabled` is needed here, so it is overwritten last.
  if (enabled && !reminder.enabled && reminder.kind !== "once") reminder.nextAt = nextAfter(reminder, now);
  reminder.enabled = enabled;
}

/** `id` is what a deletion's receipt is made from. */
function written(reminder: Reminder): ReminderWriteReply & { id: string } {
  return { ok: true, id: reminder.id, reminder: reminderView(reminder) };
}

const anOwn = { who: isStaff, find: ownReminder, guard };

export const routes = [
  read("GET /api/reminders", {
    who: isStaff,
    find: noCity,
    reply({ world, account }): RemindersReply {
      const items = remindersOf(world).filter(({ owner }) => owner === account);
      return {
        ok: true,
        items: items.map(reminderView),
        offlineWriteProtocol: 1,
        actorRef: `a:${account.accountId}`,
      };
    },
  }),
  write("POST /api/reminders", {
    who: isStaff,
    find: (): Target => ({ city: null }),
    offline: command("create"),
    apply(call) {
      const { world, account: owner } = call;
      const reminder = { ...readReminder(call), id: randomHex(12), owner, createdAt: world.now() };
      remindersOf(world).push(reminder);
      return written(reminder);
    },
  }),
  write("POST /api/reminders/:id/edit", {
    ...anOwn,
    offline: command("edit"),
    apply(call, target) {
      const reminder = demandReminder(target);
      // Changing the words of one that is switched off does not switch it on.
      const { enabled, isOver, kind, nextAt, intervalMin } = reminder;
      // Read in full before the record is touched, so a refused edit changes nothing.
      const edited = readReminder(call);
      // New words do not begin an interval anew: the next firing would come late.
      if (enabled && edited.kind === "interval" && edited.intervalMin === intervalMin) edited.nextAt = nextAt;
      // New words for a moment that is past do not make it come again.
      const hasFired = isOver && kind === "once" && edited.kind === kind && edited.nextAt === nextAt;
      // What was on stays on, and what a person switched off stays off. One that was over comes on
      // again with its new settings, unless it is a single one with the same moment. The last
      // object overrides the `enabled: true` and `isOver: false` of `readReminder`; `id`, `owner`
      // and `createdAt` stay.
      return written(Object.assign(reminder, edited, { enabled: !hasFired && (enabled || isOver), isOver: hasFired }));
    },
  }),
  write("POST /api/reminders/:id/toggle", {
    ...anOwn,
    offline: command("toggle"),
    apply({ world, input }, target) {
      const reminder = demandReminder(target);
      toggle(reminder, input.enabled === true, world.now());
      return written(reminder);
    },
  }),
  write("POST /api/reminders/:id/delete", {
    ...anOwn,
    offline: command("delete"),
    apply({ world }, target): ReminderWriteReply & { id: string } {
      const reminder = demandReminder(target);
      const reminders = remindersOf(world);
      // The reminder was found in this same list, so `indexOf` cannot give -1, with which `splice`
      // would remove the last one.
      reminders.splice(reminders.indexOf(reminder), 1);
      // Uses the key under which `fire` sends, so it is this reminder's notice that is settled.
      settleNotice(world, firingKey(reminder));
      return { ok: true, id: reminder.id, deleted: 1, reminder: null };
    },
  }),
];

export const dueWork = [firing];
