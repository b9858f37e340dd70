import type { EmployeeRosterEntry } from "../../contracts/directory";
import { groupedBy } from "../grouped";
import { once } from "../once";
import { storedText } from "../text";

type Name = string | null | undefined;

const ROLE_TONES = new Map([
  ["Главадмин", "tone-red"],
  ["Регионал", "tone-amber"],
  ["Админ", "tone-blue"],
  ["Фотограф", "tone-green"],
]);

/** Longer than «Яков» and «Лев», and no «Демьян». */
const SURNAME = /^.{3,}([оеё]ва?|[иы]на?|[сц]к(ий|ая)|[иы]х|енко|[юу]к|ец|[^ь]ян|дзе|швили)$/;
/** First names that end like a surname in «-ин» or «-ина». */
const NO_SURNAME =
  /^(Константин|Вениамин|Мартин|(Валент|Август|Север|Ам|Яс|Ясм)ина?|(Екатер|Катер|Мар|Ир|Ар|Кар|Сабр|Пол|Ал|Эвел|Ангел|Гал|Карол|Крист|Антон|Ян|Рег|Альб|Саб|Мад|Фа)ина)$/i;

function wordsOf(name: Name): string[] {
  return (name ?? "").trim().split(/\s+/);
}

function initial(word: string): string {
  return ([...word][0] ?? "").toUpperCase();
}

/** «АВ» for «Анна Ветрова», «VE» for the login "@vetrova". */
export function initialsOf(name: Name): string {
  const [first = "", second] = wordsOf(name);
  if (second) return initial(first) + initial(second);
  return first
    .replace(/[^a-zA-Zа-яА-Я0-9]/g, "")
    .slice(0, 2)
    .toUpperCase();
}

/** «Ветрова А.С.», for narrow cards. */
function shortFio(name: Name, letters = 1): string {
  const [surname = "", ...rest] = wordsOf(name);
  const short = (word: string) => {
    const isWhole = letters > 1 && word.length <= letters;
    return isWhole ? word : `${initial(word)}${word.slice(1, letters)}.`;
  };
  return `${surname} ${rest.map(short).join("")}`.trim();
}

/** The short names of those who are seen together, which tell them apart: «Алина Му.» beside «Алина Ма.». */
export function shortNamesAmong(people: Iterable<Name>): (name: Name) => string {
  const all = new Set([...people].map((name) => wordsOf(name).join(" ")));
  const byShortName = groupedBy([...all], (name) => shortFio(name));
  return (name) => {
    const own = wordsOf(name).join(" ");
    const others = byShortName.get(shortFio(own))?.filter((other) => other !== own) ?? [];
    let letters = 1;
    const isShared = (other: string) =>
      shortFio(other, letters).replaceAll(".", "") === shortFio(own, letters).replaceAll(".", "");
    while (letters < own.length && others.some(isShared)) letters += 1;
    return shortFio(own, letters);
  };
}

const collator = once(() => new Intl.Collator("ru"));

/** As people are looked for in a choice. */
export function byName<Person>(people: readonly Person[], nameOf: (person: Person) => string): Person[] {
  return people.toSorted((one, other) => collator().compare(nameOf(one), nameOf(other)));
}

/** The team writes the surname first. Two words are the other way round only when the second alone ends like one. */
export function firstNameOf(name: Name): string {
  const [first = "", second = first, ...rest] = wordsOf(name);
  return !rest.length && isSurname(second) && !isSurname(first) ? first : second;
}

function isSurname(word: string): boolean {
  return SURNAME.test(word) && !NO_SURNAME.test(word);
}

/** The `--hue` of an `.avatar`: one person has one colour on every screen. */
export function avatarHue(name: Name): number {
  return [...(name ?? "").trim()].reduce((hue, letter) => (hue * 31 + letter.charCodeAt(0)) % 360, 0);
}

export function photoUrlOf(employeeId: string): string {
  return employeeId && `/api/employees/${encodeURIComponent(employeeId)}/avatar`;
}

/** Empty for somebody who is not in the directory. */
export function employeePhotoUrl(employee: EmployeeRosterEntry | null): string {
  return employee?.id ? `${photoUrlOf(employee.id)}?v=${employee.avatar_version}` : "";
}

export function roleLabelTone(label: Name): string {
  return ROLE_TONES.get(label ?? "") ?? "tone-muted";
}

/** Who made a change. The server keeps logins with an at sign before them. */
export function auditActorName(name: Name): string {
  return storedText(name).replace(/^@/, "") || "Автор не записан";
}

/** One line without control and text-direction marks, which could turn the words beside it around. */
export function compactPersonName(name: Name, whenEmpty = "—"): string {
  return (name ?? "").replace(/[\p{Cc}\u202a-\u202e\u2066-\u2069\s]+/gu, " ").trim() || whenEmpty;
}
