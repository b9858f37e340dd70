import type { Reply } from "../../../contracts/reply";
import type { BusinessDayRecord, WorkDayReply } from "../../../contracts/workday-api";
import { accepted, readJson } from "../../../lib/net/api";
import { isRecord } from "../../../lib/parse";
import type { Region } from "../context";
import { UNCONFIRMED } from "./write";

function isDay(reply: Reply): reply is Reply & Pick<WorkDayReply, "day"> {
  return isRecord(reply.day) && Boolean(reply.day.id);
}

/** The city's business day. One that nobody has opened yet is opened by this. */
export async function openedDay(
  { host, month, holdsWorkdaysOf, isConfirmed }: Region,
  city: string,
  date: string,
): Promise<BusinessDayRecord> {
  if (!isConfirmed()) throw new Error(UNCONFIRMED);
  const workday = holdsWorkdaysOf(date) && month()?.regional.workdays?.find((row) => row.city === city);
  if (!workday) throw new Error("Город не найден в регионе");
  if (workday.day) return workday.day;
  const failure = "Не удалось создать рабочий день";
  const reply = accepted(await readJson(host.transport, "/api/work-day", { city, date }), failure);
  if (!isDay(reply)) throw new Error(failure);
  return reply.day;
}
