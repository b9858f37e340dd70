// All that a write says, whatever its kind: a new one is told in full before anybody has put it into better words.
import type { CityRecord } from "../../../contracts/city";
import type { WriteBody } from "../../../contracts/outbox";
import type { EmployeeFields } from "../../../contracts/team";
import { canonicalJson } from "../../../lib/canonical-json";
import { fieldText, NO_VALUE } from "../../../lib/domain/audit/display";
import { FIELD_LABELS } from "../../../lib/domain/audit/fields";
import { dottedDate, isIsoDate } from "../../../lib/domain/dates";
import { asRecord, asText, isRecord } from "../../../lib/parse";

/** Typed by the card, so that a new field of it asks for its word here. */
const CARD_LABELS: Readonly<Record<Exclude<keyof EmployeeFields, "city">, string>> = {
  full_name: "Имя",
  level_code: "Уровень",
  status: "Статус",
  phone: "Телефон",
  telegram: "Телеграм",
  vk_user_id: "ВКонтакте",
  hired_at: "Принят",
  birth_date: "Дата рождения",
  doc_expiry: "Документ до",
};

/** Where the history has no name. */
const LABELS: Readonly<Record<string, string | undefined>> = {
  ...FIELD_LABELS,
  ...CARD_LABELS,
  login: "Логин",
  title: "Название",
  age: "Возраст",
  minimumTargetMinor: "План",
  plannedStartLocal: "Начало",
  plannedEndLocal: "Конец",
  teamAmountMinor: "План команды",
  pdAmountMinor: "План ПД",
  pdCount: "Количество ПД",
  slot_date: "Дата",
  slot_time: "Время",
  capacity: "Мест",
  time: "Время",
  month: "Месяц",
  qty_actual: "Количество",
  week: "Неделя с",
  code: "Код",
  timezone: "Часовой пояс",
  country_code: "Страна",
  stakeAmount: "Ставка",
  stakePercent: "Ставка, %",
  participantAStakePercent: "Ставка, %",
  durationMinutes: "Длительность, мин.",
  email: "Email",
  tgId: "Телеграм",
  contact_telegram: "Телеграм",
  contactTelegram: "Телеграм",
};

const labelOf = (name: string) => (Object.hasOwn(LABELS, name) ? LABELS[name] : undefined);

/** They name a record, which the title does in words. */
const TECHNICAL =
  /^(id|city|offline.*|expected.*|stored.*|previous.*)$|(^|_)(ids?|keys?|revision)$|(Ids?|Keys?|Revision)$/;
/** Of a text in a person's own language nobody needs to be told what it is. A code, an id or a secret never looks so. */
const OWN_WORDS = /[а-яё]|^\d{4}-\d\d-\d\d$|^\d\d:\d\d$/i;

type Leaf = [name: string, value: unknown];

function recordsIn(value: unknown): Record<string, unknown>[] {
  const members = typeof value === "object" && value ? Object.values(value) : [];
  return [...(isRecord(value) ? [value] : []), ...members.flatMap(recordsIn)];
}

/** `known` are records that the baseline holds as they are: a city's team goes as a whole for one new member. */
function leavesOf(value: unknown, known: ReadonlySet<string>, name = ""): Leaf[] {
  if (Array.isArray(value) && !value.some(isRecord)) return [[name, value.map(asText).join(", ")]];
  if (Array.isArray(value)) return value.flatMap((item) => leavesOf(item, known, name));
  if (!isRecord(value)) return [[name, value]];
  if (value instanceof Blob || known.has(canonicalJson(value))) return [];
  const members = Object.entries(value).filter(([inner]) => labelOf(inner) || !TECHNICAL.test(inner));
  return members.flatMap(([inner, each]) => leavesOf(each, known, inner));
}

/** The records as they were on screen. A baseline may hold a whole day or week besides. */
export function recordsBefore({ expectedCurrent, ...body }: WriteBody): Record<string, unknown>[] {
  const ids = [body.ids ?? body.id ?? body.check_id ?? asRecord(body.payload).rowId].flat().map((id) => asText(id));
  const found = recordsIn(expectedCurrent).filter(({ id }) => id !== undefined && ids.includes(asText(id)));
  return found.length ? found : [asRecord(expectedCurrent)];
}

/** The one that stands apart, in large type: of a shift the takings, not the plan. */
export function sumFieldOf(body: WriteBody): string | undefined {
  return ["amount", "revenue", "plan"].find((name) => (body[name] ?? undefined) !== undefined);
}

const isEmpty = (value: unknown) => value === undefined || value === null || value === "" || value === false;
const isNothing = (value: unknown) => isEmpty(value) || value === 0;

/** An edit carries its whole record. What is as it was has not been typed. */
export function typedValues(body: WriteBody, cities: readonly CityRecord[]): string[] {
  const sum = sumFieldOf(body);
  const [before = {}] = recordsBefore(body);
  const city = asText(body.expectedCity ?? body.city);

  function textOf(name: string, value: unknown): string {
    if (isEmpty(value)) return NO_VALUE;
    return isIsoDate(asText(value)) ? dottedDate(asText(value)) : fieldText(name, value, { city }, cities);
  }

  const { expectedCurrent, ...own } = body;
  const known = new Set(recordsIn(expectedCurrent).map(canonicalJson));
  return leavesOf(own, known).flatMap(([name, value]) => {
    const isSame = isNothing(value) ? isNothing(before[name]) : asText(value) === asText(before[name]);
    const label = labelOf(name);
    if (isSame || name === sum || !(label || OWN_WORDS.test(asText(value)))) return [];
    return label ? `${label}: ${textOf(name, value)}` : textOf(name, value);
  });
}
