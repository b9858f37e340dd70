/*
 * Builds the employees of a seeded city and the accounts that can sign in to the world. The first
 * city starts from a fixed team and is filled up with randomly named people; the other cities
 * consist of such people alone. Random choices come from generators named after the city's code or
 * the login, so the same input gives the same people. Accounts need finished cities, because
 * photographers take their id and name from the first city's employees and the access lists are
 * cut from the order of the cities.
 */
import { hashPassword } from "../ground/passwords";
import { type Account, BLANK_CARD, type City, type Employee, type World } from "../ground/world";
import { type Random, randomFor } from "./random";

/** Name, level, Telegram handle. The first nine work today; the rest are free. */
const HOME_TEAM = [
  ["Анна Ветрова", "PRO", "anna_vetrova"],
  ["Тимур Садыков", "SSH", "timur_sadykov"],
  ["Марья Ёлкина", "SH", "marya_elkina"],
  ["Глеб Орлов", "N", "gleb_orlov"],
  ["Софья Лунина", "P", "sofya_lunina"],
  ["Данияр Касымов", "SP", "daniyar_kasymov"],
  ["Вера Зимина", "SH", "vera_zimina"],
  ["Илья Громов", "SH", "ilya_gromov"],
  ["Полина Рощина", "IF", "polina_roshchina"],
  ["Кирилл Беляев", "SH", "kirill_belyaev"],
  ["Дарья Соколова", "N", "darya_sokolova"],
  ["Егор Лапин", "SSH", "egor_lapin"],
  ["Анна Миронова", "SH", ""],
  ["Олег Тихонов", "N", "oleg_tikhonov"],
] as const;

const MEN = "Артём Максим Никита Денис Роман Арсений Матвей Руслан Степан Фёдор".split(" ");
const WOMEN = "Алина Ксения Елена Юлия Диана Варвара Алия Нина Ева Таисия".split(" ");
const SURNAMES = "Белов Волков Ершов Жуков Зайцев Ильин Крылов Мухин Назаров Осипов Панин Серов Уваров Юдин".split(" ");
/**
 * Each of the 14 surnames is paired with ten men and ten women, which gives 280 different names.
 * The added "а" makes the feminine form, so a new surname must end like these, in -ов, -ев or -ин.
 */
const ALL_NAMES = SURNAMES.flatMap((surname) => [
  ...MEN.map((name) => `${name} ${surname}`),
  ...WOMEN.map((name) => `${name} ${surname}а`),
]);
/**
 * Repeats serve as weights: SH comes up in four picks out of ten, N and SSH in two each, PRO and
 * SP in one each.
 */
const LEVELS = ["N", "N", "SH", "SH", "SH", "SH", "SSH", "SSH", "PRO", "SP"];
const CAMERAS = ["Sony A58", "Sony A57", "Sony A6000", "Sony A65", "Canon 650D", "Canon 700D", "Nikon D5100"];

/**
 * Shuffling the whole list and cutting it keeps names from repeating within one call. Two cities
 * may still share a name.
 */
function strangers(random: Random, code: string, count: number) {
  return random
    .shuffled(ALL_NAMES)
    .slice(0, count)
    .map((name, index) => [name, random.pick(LEVELS), `${code}_foto${index + 1}`] as const);
}

/** Those who have worked the history. One person of every team has left the company. */
export function seedEmployees(city: Pick<City, "id" | "code">, count: number, isHome: boolean): Employee[] {
  // One generator serves the names, the levels and then the cameras, so an added or moved draw
  // changes everything drawn after it in this city.
  const random = randomFor(`${city.code} team`);
  const known = isHome ? HOME_TEAM : [];
  // The fixed team is never cut: a count of 11 still gives its 14 people and no strangers, while a
  // count of 70 adds 56.
  const people = [...known, ...strangers(random, city.code, Math.max(0, count - known.length))];
  return people.map(([fullName, level, telegram], index) => {
    // Each city has its own block of a hundred: the first person of city 1 gets 101, the third of
    // city 2 gets 203. A team must stay below 100 people, or the ids run into the next city's
    // block.
    const id = Number(city.id) * 100 + index + 1;
    return {
      ...BLANK_CARD,
      id: String(id),
      fullName,
      level,
      phone: `+7900555${String(id).padStart(4, "0")}`,
      telegram,
      camera: random.pick(CAMERAS),
      status: index === (known.length || count) - 1 ? "fired" : "active",
    };
  });
}

export function seedAccounts(cities: readonly City[], demoPassword: string): Account[] {
  const firstCities = (count: number) => cities.slice(0, count).map(({ code }) => code);
  // The place counts from 0 among the first city's employees. If nobody stands there, the account
  // gets an empty id and name.
  const photographer = (login: string, place: number) => {
    const { id = "", fullName = "" } = cities[0]?.employees[place] ?? {};
    return { login, fullName, role: "employee", rights: {}, cities: firstCities(1), employeeId: id } as const;
  };
  // The position in this list becomes the account's id, so an entry put in the middle shifts the
  // ids after it. The accounts with no cities listed all have can_view_all. Of the narrower lists,
  // regional2 gets the second, fourth and fifth city, and manager2 the fourth alone.
  const people: Pick<Account, "login" | "fullName" | "role" | "rights" | "cities" | "employeeId">[] = [
    {
      login: "owner",
      fullName: "Виктор Лерант",
      role: "admin",
      rights: {
        is_owner: true,
        is_admin: true,
        can_approve: true,
        can_view_all: true,
        can_manage_users: true,
        can_view_regional: true,
        can_view_audit: true,
      },
      cities: [],
    },
    { login: "admin", fullName: "Оксана Селезнёва", role: "admin", rights: { is_admin: true }, cities: firstCities(2) },
    { login: "manager", fullName: "Ольга Громова", role: "manager", rights: {}, cities: firstCities(1) },
    {
      login: "regional",
      fullName: "Роман Юрьев",
      role: "manager",
      rights: { access_role: "regional", can_view_regional: true, can_view_audit: true },
      cities: firstCities(3),
    },
    {
      login: "recruiter",
      fullName: "Лидия Нестерова",
      role: "manager",
      rights: { access_role: "recruiter", hiring_only: true },
      cities: firstCities(2),
    },
    {
      login: "observer",
      fullName: "Павел Демидов",
      role: "manager",
      rights: { read_only_admin: true, can_view_all: true },
      cities: [],
    },
    photographer("photographer", 0),
    photographer("photographer2", 1),
    {
      login: "regional2",
      fullName: "Айгуль Сарсенова",
      role: "manager",
      rights: { access_role: "regional", can_view_regional: true, can_view_audit: true },
      cities: firstCities(5).filter((_code, place) => [1, 3, 4].includes(place)),
    },
    {
      login: "director",
      fullName: "Глеб Зорвика",
      role: "manager",
      rights: { can_approve: true, can_view_all: true, can_view_audit: true },
      cities: [],
    },
    { login: "manager2", fullName: "Инна Ракитина", role: "manager", rights: {}, cities: firstCities(4).slice(3) },
    photographer("trainee", 4),
  ];
  const password = hashPassword(demoPassword);
  return people.map((person, index) => {
    const random = randomFor(`${person.login} account`);
    // 32 hexadecimal digits that depend on the login alone, so they survive a change of the list's
    // order.
    const accountId = Array.from({ length: 32 }, () => random.between(0, 15).toString(16)).join("");
    return { ...person, id: index + 1, accountId, password, prefs: {} };
  });
}

/** Who wrote a seeded record. */
export function authorOf(world: World, login: string): { id: number; fullName: string } {
  // An unknown login raises no error but gives id 0 and an empty name. Real ids begin at 1.
  const account = world.accounts.find((each) => each.login === login);
  return { id: account?.id ?? 0, fullName: account?.fullName ?? "" };
}
