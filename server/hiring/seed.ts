/*
 * Makes up the sources, leads and interviews that a city starts with, from its seed and the moment
 * the world started. Leads are made first, because meetings borrow the contacts of those already
 * "scheduled". Then the missed meeting is tied to a lead, one phone is repeated, and people who
 * return are added. All of them come from seedCandidate, whose place numbers keep ids apart: leads
 * count from 0, meetings from 50 and returning people from 80.
 */
import type { HiringSource, InterviewStatus, LeadStatus } from "../../contracts/hiring";
import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import { DAY_MS, WEEK_MS } from "../../lib/durations";
import type { City } from "../ground/world";
import { randomFor } from "../seed/random";
import type { Candidate, Interview, Lead } from "./records";

const SOURCES = [
  ["avito", "Avito"],
  ["aggressive", "Агронабор"],
  ["hh", "Сайт вакансий"],
  ["classifieds", "Доска объявлений"],
  ["social", "Соцсети"],
  ["flyers", "Листовки"],
  ["referral", "Рекомендация"],
  ["newspaper", "Газета"],
  ["college", "Колледж искусств"],
] as const;

/** Where candidates come from. Advertising for hiring is booked against one of them. */
export function seedSources({ seed }: City): HiringSource[] {
  return SOURCES.map(([code, label], place) => {
    // These two belong to the city, so their ids carry its number: in the first city "college"
    // becomes "1-college". The others use the same id everywhere. The sort order follows the list,
    // from 10 for "avito" to 90 for "college".
    const isOwn = code === "college" || code === "newspaper";
    return {
      id: isOwn ? `${seed.index + 1}-${code}` : code,
      code,
      label,
      scope: isOwn ? "city" : "global",
      builtin: !isOwn,
      enabled: code !== "newspaper",
      requiresRecruiter: code === "aggressive",
      editable: isOwn,
      sortOrder: (place + 1) * 10,
    };
  });
}

const WOMEN = ["Алина", "Нина", "Ульяна", "Кира", "Таисия", "Есения", "Злата", "Арина", "Майя"];
/**
 * Must be as long as WOMEN, because seedCandidate wraps its index into both lists on that length.
 */
const MEN = ["Матвей", "Савелий", "Демид", "Родион", "Артур", "Захар", "Елисей", "Назар", "Богдан"];
/**
 * Each one becomes the woman's form by adding «а», so a surname that declines otherwise would come
 * out wrong.
 */
const SURNAMES = "Корнеев Лисицын Соболев Рябинин Ясенев Чижов Тихомиров Уваров Жданов Шубин Горелов".split(" ");
const COMMENTS = [
  "Есть своя камера, может выходить по вечерам",
  "Учится, свободны только выходные",
  "Опыта нет, хочет научиться",
  "Спрашивает про оплату стажировки",
  "",
  "",
];
const SOURCE_ROUND = ["avito", "hh", "aggressive", "avito", "social", "referral", "", "college"];
/**
 * Nine entries against the eight of SOURCE_ROUND: the two rounds line up again only after 72
 * places, so sources and statuses stay mixed over the 45 leads of the first city.
 */
const STATUS_ROUND: readonly LeadStatus[] = [
  "new",
  "callback",
  "new",
  "no_answer",
  "refused",
  "scheduled",
  "callback",
  "refused",
  "no_answer",
];

/** After so many days somebody who was never reached is neither new nor waited for. */
const UNREACHED_AFTER_DAYS = 18;

/** Days from the start, the time and how it stands. The quieter cities get the first few. */
const MEETINGS: readonly (readonly [number, string, InterviewStatus])[] = [
  [0, "19:30", "planned"],
  [0, "20:15", "confirmed"],
  [1, "12:00", "planned"],
  [-2, "14:00", "completed"],
  [-1, "16:00", "planned"],
  [-3, "11:00", "no_show"],
  [1, "17:00", "confirmed"],
  [-4, "15:30", "cancelled"],
  [3, "13:00", "planned"],
  [-6, "12:30", "completed"],
];

function seedCandidate({ code, seed }: City, place: number, createdAt: number): Candidate {
  // Keyed by the city and the place, so what is picked for one candidate does not depend on how
  // many others are made.
  const random = randomFor(`candidate ${code} ${place}`);
  const surname = SURNAMES[(place + seed.index) % SURNAMES.length];
  // Women have the even places and men the odd ones, and a pair shares a turn. In the first city
  // place 4 is «Ульяна Ясенева» and place 5 «Демид Чижов».
  const turn = Math.floor(place / 2) % WOMEN.length;
  const sourceCode = SOURCE_ROUND[place % SOURCE_ROUND.length] ?? "";
  // This source requires a recruiter, so somebody active from the team is picked; for the others
  // it stays empty.
  const recruiter =
    sourceCode === "aggressive" ? random.pick(seed.team.filter(({ status }) => status === "active")) : undefined;
  // Places stay below 100, so each city has its own hundred: city 1, place 50 gives "0150".
  const digits = String(seed.index * 100 + place).padStart(4, "0");
  return {
    id: String(7_000_000 + seed.index * 1000 + place),
    name: place % 2 ? `${MEN[turn]} ${surname}` : `${WOMEN[turn]} ${surname}а`,
    phone: `+7 900 556-${digits.slice(0, 2)}-${digits.slice(2)}`,
    telegram: place % 3 ? "" : `@candidate_${digits}`,
    comment: random.pick(COMMENTS),
    createdAt,
    attribution: {
      sourceCode,
      recruiterEmployeeId: recruiter?.id ?? "",
      sourceCampaign: "",
      sourceDetail: sourceCode === "avito" && place % 2 ? "Объявление «Фотограф без опыта»" : "",
      revision: 0,
    },
  };
}

function seedLead(city: City, today: string, place: number): Lead {
  // Spreads the leads over the past: places 0 and 1 are today's, place 2 is yesterday's, and place
  // 44 is 35 days old.
  const daysAgo = Math.floor(place * 0.8);
  // The extra second for each place keeps leads of one day apart, so that sorting by creation
  // follows their places.
  const createdAt = city.world.startedAt - daysAgo * DAY_MS - (place + 1) * 1000;
  const begun = STATUS_ROUND[place % STATUS_ROUND.length] ?? "new";
  // Place 24 came 19 days ago and begins as "callback", so it ends as "no_answer"; older refused
  // and scheduled leads keep their status.
  const isUnreached = daysAgo > UNREACHED_AFTER_DAYS && (begun === "new" || begun === "callback");
  const status = isUnreached ? "no_answer" : begun;
  const candidate = seedCandidate(city, place, createdAt);
  const leadDate = addDaysIso(today, -daysAgo);
  const { sourceCode } = candidate.attribution;
  const chatUrl = place % 16 === 0 ? `https://chat.example/dialog/${candidate.id}` : "";
  // Days from today, by place. The keys must be places whose status is "callback", as 1, 6 and 10
  // are; place 6 is a call already overdue.
  const callDays: Record<number, number> = { 1: 1, 6: -1, 10: 2 };
  const callDay = callDays[place];
  return {
    ...candidate,
    chatUrl,
    status,
    statusSince: createdAt,
    callbackAt: callDay === undefined ? null : `${addDaysIso(today, callDay)} 11:30`,
    leadDate,
    phoneOrigins: chatUrl ? [{ sourceCode, origin: "chat", observedAt: leadDate, chatUrl }] : [],
    isFromNoShow: false,
  };
}

/** Held interviews with people who have worked here before: days back, the person's place in the team, the source. */
const RETURNED: readonly { daysBack: number; place: number; sourceCode: string; isLinked: boolean }[] = [
  { daysBack: 50, place: 9, sourceCode: "avito", isLinked: true },
  { daysBack: 13, place: 10, sourceCode: "avito", isLinked: true },
  { daysBack: 14, place: 11, sourceCode: "referral", isLinked: true },
  // Nobody has said yet that they are the same person; the phone tells it.
  { daysBack: 8, place: 8, sourceCode: "flyers", isLinked: false },
];

function seedReturned(city: City, today: string): Interview[] {
  const { seed, world } = city;
  // Only the first city has them, and a place that its team does not fill is passed over.
  return (seed.index === 0 ? RETURNED : []).flatMap(({ daysBack, place, sourceCode, isLinked }, index) => {
    const person = seed.team[place];
    if (!person) return [];
    // Created the day before the interview was held. Name, phone and source are then replaced by
    // the person's own.
    const candidate = seedCandidate(city, 80 + index, world.startedAt - (daysBack + 1) * DAY_MS);
    const scheduledDate = addDaysIso(today, -daysBack);
    return {
      ...candidate,
      name: person.fullName,
      phone: person.phone,
      telegram: "",
      comment: "Возвращается после перерыва",
      attribution: { ...candidate.attribution, sourceCode, recruiterEmployeeId: "" },
      age: 24 + index,
      scheduledDate,
      time: "13:00",
      status: "completed",
      leadId: "",
      employeeId: isLinked ? person.id : "",
      noShowLeadId: "",
      firstExitAttendance: isLinked ? "attended" : "",
      firstExitDate: isLinked ? addDaysIso(scheduledDate, 1) : "",
      workflowRevision: 0,
      version: 1,
      smsEnabled: true,
      smsConsent: false,
    };
  });
}

export function seedCandidates(city: City): { leads: Lead[]; interviews: Interview[] } {
  const { world, timezone, seed } = city;
  if (!seed.points.length) return { leads: [], interviews: [] };
  // The day in the city's own time zone, which may differ from the day elsewhere at the same
  // moment.
  const today = cityWallClock(timezone, new Date(world.startedAt)).date;
  // The first city gets 45 leads and the others 12 to 21: city 1 has 15, city 3 has 21 and city 4
  // has 12 again.
  const leads = Array.from({ length: seed.index ? 12 + (seed.index % 4) * 3 : 45 }, (_, place) =>
    seedLead(city, today, place),
  );
  const booked = leads.filter(({ status }) => status === "scheduled");
  // The first city takes all ten meetings, the others three to six: city 1 takes five and city 3
  // three.
  const interviews = MEETINGS.slice(0, seed.index ? 6 - (seed.index % 4) : undefined).map(
    ([days, time, status], place): Interview => {
      const own = seedCandidate(city, 50 + place, world.startedAt - WEEK_MS);
      // The first meetings go to the scheduled leads in order, and those left over keep contacts
      // of their own. In the first city leads 5, 14, 23, 32 and 41 fill the first five. The
      // attribution is copied, so that correcting one record does not change the other.
      const lead = booked[place];
      const { name, phone, telegram, comment, attribution } = lead ?? own;
      const scheduledDate = addDaysIso(today, days);
      // True only of the last meeting in the list, so only the first city has a first exit among
      // these.
      const wentOut = days === -6;
      return {
        ...own,
        name,
        phone,
        telegram,
        comment,
        attribution: { ...attribution },
        age: 19 + ((place * 5) % 11),
        scheduledDate,
        time,
        status,
        leadId: lead?.id ?? "",
        employeeId: "",
        noShowLeadId: "",
        firstExitAttendance: wentOut ? "attended" : "",
        firstExitDate: wentOut ? scheduledDate : "",
        workflowRevision: 0,
        version: 1,
        smsEnabled: true,
        smsConsent: place % 3 !== 2,
      };
    },
  );

  const missed = interviews.find(({ status }) => status === "no_show");
  const madeOfIt = leads[3];
  // Only cities with at least six meetings have a no-show. The link is written on both sides, and
  // the lead keeps its own id and status.
  if (missed && madeOfIt) {
    const { name, phone, telegram, attribution } = missed;
    Object.assign(madeOfIt, { name, phone, telegram, attribution: { ...attribution }, isFromNoShow: true });
    missed.noShowLeadId = madeOfIt.id;
  }
  // Somebody who answered two advertisements.
  const [first, again] = [leads[2], leads[20]];
  // The same number written with 8 instead of +7, so comparing the stored text would not find the
  // pair. Cities with fewer than 21 leads have no such lead.
  if (first && again) again.phone = first.phone.replace("+7", "8");
  return { leads, interviews: [...interviews, ...seedReturned(city, today)] };
}
