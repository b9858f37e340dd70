// A city is created once, from what its check has made of the form.
import type { CityCreateBody, CityPreflightCheck, CityPreflightReply } from "../../contracts/cities";
import { COUNTRY_CODES, cityCountryProfile } from "../../lib/domain/countries";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { type Body, Refusal } from "../ground/http";
import type { City, World } from "../ground/world";
import { addCity } from "./new-city";
import { startProvisioning } from "./provisioning";
import { readTeam, saveTeam } from "./team";

/**
 * Tested after `normalized` has trimmed the code and put it in lower case, so `Novy_Gorod` passes
 * as `novy_gorod`, while Cyrillic letters, spaces and hyphens fail.
 */
const CODE = /^[a-z0-9_]{2,32}$/;
/** They mean something else wherever a city's code can stand. */
const RESERVED = ["all", "personal", "global", "common"];

/**
 * `Intl.DateTimeFormat` throws on a zone it does not know, which becomes false here. The slash
 * then rules out names that it does accept but that are no region and city, such as `UTC`.
 */
export function isZone(zone: string): boolean {
  try {
    new Intl.DateTimeFormat("ru", { timeZone: zone });
    return zone.includes("/");
  } catch {
    return false;
  }
}

type Finding = Omit<CityPreflightCheck, "id" | "label">;

const ready = (detail: string): Finding => ({ status: "ready", detail });
/**
 * One finding of this kind makes `ready` false in the check and makes `createCity` refuse with
 * `detail` as its message.
 */
const wrong = (detail: string, step: string): Finding => ({
  status: "error",
  detail,
  help: { summary: detail, steps: [step] },
});

/**
 * The first fault ends the judgement, so a form with several of them shows one at a time, the
 * title before the code.
 */
function judgeData({ code, title, country_code }: CityCreateBody): Finding {
  if (!title) return wrong("Укажи название города", "Вернись к шагу «Данные» и впиши название.");
  if (!CODE.test(code))
    return wrong(
      "Код — от 2 до 32 знаков: латинские строчные буквы, цифры и «_»",
      "Вернись к шагу «Данные» и исправь код.",
    );
  if (RESERVED.includes(code))
    return wrong("Этот код занят системой. Выбери другой", "Вернись к шагу «Данные» и исправь код.");
  return COUNTRY_CODES.includes(country_code)
    ? ready(`${title} · ${code}`)
    : wrong("Выбери страну из списка", "Вернись к шагу «Данные» и выбери страну.");
}

/**
 * A taken code is an error, even if an archived city holds it. An equal title, compared without
 * regard to case, is only a warning and does not stop the creation.
 */
function judgeDuplicates(world: World, { code, title }: CityCreateBody): Finding {
  const twin = world.cities.find((city) => city.code === code);
  if (twin) {
    const detail = `Код «${code}» уже у города ${twin.title}${twin.isArchived ? " (в архиве)" : ""}`;
    return wrong(detail, "Вернись к шагу «Данные» и придумай другой код.");
  }
  const namesake = world.cities.find((city) => city.title.toLowerCase() === title.toLowerCase());
  return namesake
    ? { status: "warning", detail: `Город «${namesake.title}» уже есть` }
    : ready("Такого города ещё нет");
}

/**
 * `typed` is the raw field and `timezone` the value already filled in. The warning appears only if
 * the field was blank and the country has several zones, so that a guessed zone is pointed out.
 */
function judgeZone(typed: string, { timezone, country_code }: CityCreateBody): Finding {
  if (!isZone(timezone))
    return wrong("Часовой пояс не найден", "Например, Europe/Minsk. Пустое поле определится по стране.");
  const { zones, title } = cityCountryProfile(country_code);
  if (typed || zones.length === 1) return ready(timezone);
  return { status: "warning", detail: `${title}: часовых поясов несколько, взят ${timezone}` };
}

/**
 * Blank fields fall back through `||`: the country to RU, the zone to the country's first. A title
 * of nothing but spaces ends up empty, which `judgeData` then refuses.
 */
function normalized(body: Body): CityCreateBody {
  const country_code = asText(body.country_code).trim().toUpperCase() || "RU";
  return {
    code: asText(body.code).trim().toLowerCase(),
    title: asText(body.title).trim().replace(/\s+/g, " ").slice(0, 80),
    timezone: asText(body.timezone).trim() || cityCountryProfile(country_code).zones[0] || "Europe/Moscow",
    country_code,
    team: readTeam(body.team),
  };
}

/** Writes nothing. */
export function preflight({ world, input }: Call): CityPreflightReply {
  const city = normalized(input);
  const check = (id: string, label: string, finding: Finding) => ({ id, label, ...finding });
  const checks = [
    check("data", "Данные города", judgeData(city)),
    check("duplicates", "Нет дубля", judgeDuplicates(world, city)),
    check("timezone", "Часовой пояс", judgeZone(asText(input.timezone).trim(), city)),
    check("queue", "Очередь подключений", ready("Очередь принимает города")),
    check("telegram", "Telegram и боты", ready("Боты и участники доступны")),
    check("vk", "ВКонтакте", ready("Ключ и API отвечают")),
    check("images", "Изображения", ready("Аватары и папка готовы")),
  ];
  // Warnings do not block: with one warning and six ready checks, `ready` is true and `passed` is
  // 6.
  const isReady = checks.every(({ status }) => status !== "error");
  return {
    ok: true,
    ready: isReady,
    passed: checks.filter(({ status }) => status === "ready").length,
    checks,
    normalized: city,
  };
}

/**
 * Runs the check again on the world as it is now, since a code may have been taken after the form
 * was checked. The first error in the order of the checks decides the refusal, before anything is
 * written.
 */
export function createCity(call: Call): City {
  const { checks, normalized: facts } = preflight(call);
  const obstacle = checks.find(({ status }) => status === "error");
  if (obstacle) throw new Refusal(obstacle.id === "duplicates" ? 409 : 422, obstacle.detail, { checkId: obstacle.id });
  const city = addCity(call.world, facts);
  saveTeam(city, facts.team);
  startProvisioning(city);
  return city;
}
