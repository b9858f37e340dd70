// Narrowing the groups by a city and by a person.
import type { CityRecord } from "../../../contracts/city";
import type { DuplicateGroup } from "../../../contracts/duplicates";

const ACROSS_CITIES = "*";

const digitsOf = (text: string) => text.replace(/\D/g, "");

export function dupSearchText(text: string): string {
  return text.toLocaleLowerCase("ru").replaceAll("ё", "е").replace(/\s+/g, " ").trim();
}

export function dupGroupMatches({ members }: Pick<DuplicateGroup, "members">, typed: string): boolean {
  const query = dupSearchText(typed);
  const digits = /^[\d+ ()-]+$/.test(query) ? digitsOf(query) : "";
  return (
    !query ||
    members.some(({ name, phone, telegram, vk_user_id }) => {
      const text = dupSearchText([name, phone, telegram, vk_user_id].join(" "));
      return (
        query.split(" ").every((word) => text.includes(word)) || (digits !== "" && digitsOf(phone).includes(digits))
      );
    })
  );
}

export function dupCityOptions(cities: readonly CityRecord[], groups: readonly DuplicateGroup[]) {
  const titles = new Map(cities.map(({ code, title }) => [code, title || code]));
  for (const { city, cityTitle } of groups) titles.set(city, cityTitle || titles.get(city) || city);
  const option = (code: string, title: string) => ({
    code,
    title,
    count: groups.filter(({ city }) => city === code).length,
  });
  const across = option(ACROSS_CITIES, "Межгородские конфликты");
  const own = [...titles]
    .filter(([code]) => code && code !== ACROSS_CITIES)
    .map(([code, title]) => option(code, title))
    .sort((one, other) => one.title.localeCompare(other.title, "ru"));
  return across.count ? [...own, across] : own;
}
