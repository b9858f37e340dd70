// The cards of a city at the start: those who have worked its history, and a few who have no shift yet.
import type { EmployeeStatus } from "../../contracts/team";
import { addDaysIso } from "../../lib/domain/dates";
import { BLANK_CARD, type CitySeed, type Employee } from "../ground/world";
import { firstDayOf } from "../seed/history";
import { randomFor } from "../seed/random";

type Newcomer = readonly [name: string, level: string, status: EmployeeStatus, hiredDaysAgo: number | null];

const WITHOUT_SHIFTS: readonly Newcomer[] = [
  ["Яна Черных", "P", "intern", 5],
  ["Борис Шилов", "N", "active", 24],
  ["Эмма Юсупова", "", "candidate", null],
  ["Захар Филатов", "SH", "paused", 410],
];

/** Places in the team. */
const WITH_PHOTO = [3, 7, 11, 14];
const NEXT_BIRTHDAY = 2;
const DAYS_TO_BIRTHDAY = 9;
const YEAR_DAYS = 365;
const NEXT_ANNIVERSARY = 7;
const DAYS_TO_ANNIVERSARY = 16;
/** By place: one document has run out, another soon will. */
const DAYS_TO_EXPIRY: Partial<Record<number, number>> = { 5: -4, 6: 21 };

function portrait(hue: number): Employee["photo"] {
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><path fill="hsl(${hue} 35% 72%)" d="M0 0h64v64H0z"/><circle cx="32" cy="66" r="24" fill="hsl(${hue} 35% 32%)"/><circle cx="32" cy="24" r="14" fill="#4a3426"/><circle cx="32" cy="28" r="12" fill="#ecc5a3"/></svg>`;
  return { type: "image/svg+xml", content: new TextEncoder().encode(picture), version: 1 };
}

function withoutShifts({ index, team, today }: CitySeed): Employee[] {
  const lastId = Number(team.at(-1)?.id);
  return (index === 0 ? WITHOUT_SHIFTS : []).map(([fullName, level, status, daysAgo], place) => {
    const id = String(lastId + place + 1);
    const phone = status === "candidate" ? "" : `+7900555${id.padStart(4, "0")}`;
    const hiredAt = daysAgo === null ? "" : addDaysIso(today, -daysAgo);
    return { ...BLANK_CARD, id, fullName, level, status, phone, hiredAt };
  });
}

export function seedCards(seed: CitySeed): Employee[] {
  const { index, team, today, historyDays } = seed;
  const random = randomFor(`cards ${index}`);
  const veterans = team.map((person) => {
    const longAgo = addDaysIso(today, -historyDays - random.between(0, 2 * YEAR_DAYS));
    return {
      ...person,
      // An individual session is a level of a shift; no card has it.
      level: person.level === "IF" ? "SH" : person.level,
      hiredAt: firstDayOf(seed, person) ?? longAgo,
      docExpiry: addDaysIso(today, random.between(YEAR_DAYS, 5 * YEAR_DAYS)),
    };
  });
  return [...veterans, ...withoutShifts(seed)].map((card, place) => {
    const birthday = addDaysIso(today, place === NEXT_BIRTHDAY ? DAYS_TO_BIRTHDAY : random.between(0, YEAR_DAYS));
    // Leap years, so that every birthday exists.
    const birthDate = `${random.pick([1996, 2000, 2004])}${birthday.slice(4)}`;
    const hasPhoto = index === 0 && WITH_PHOTO.includes(place);
    const expiresIn = DAYS_TO_EXPIRY[place];
    if (expiresIn) card.docExpiry = addDaysIso(today, expiresIn);
    // Four years back is the same day of the calendar.
    if (place === NEXT_ANNIVERSARY) card.hiredAt = addDaysIso(today, DAYS_TO_ANNIVERSARY - 4 * YEAR_DAYS - 1);
    return { ...card, birthDate, ...(hasPhoto && { photo: portrait(place * 47) }) };
  });
}
