// What a country settles for its cities: money, forms and clocks. The server makes new cities by it, the page fills forms.

export interface CityCountryProfile {
  code: string;
  title: string;
  currency: string;
  locale: string;
  phone: string;
  phoneExample: string;
  address: string;
  integrations: readonly ("telegram" | "vk")[];
  /** The first is that of the capital. */
  zones: readonly string[];
}

type Row = [title: string, currency: string, phone: string, example: string, ...zones: string[]];

const RUSSIAN_ZONES =
  "Moscow Kaliningrad Samara Yekaterinburg Omsk Novosibirsk Krasnoyarsk Irkutsk Yakutsk Vladivostok Magadan Kamchatka".split(
    " ",
  );
const IN_EUROPE = ["Moscow", "Kaliningrad", "Samara"];

const ADDRESS = "Центральная улица, 1";

const ROWS: Record<string, Row> = {
  RU: [
    "Россия",
    "RUB",
    "+7 ___ ___-__-__",
    "+7 900 123-45-67",
    ...RUSSIAN_ZONES.map((zone) => `${IN_EUROPE.includes(zone) ? "Europe" : "Asia"}/${zone}`),
  ],
  BY: ["Беларусь", "BYN", "+375 __ ___-__-__", "+375 29 123-45-67", "Europe/Minsk"],
  KZ: ["Казахстан", "KZT", "+7 ___ ___-__-__", "+7 701 123-45-67", "Asia/Almaty", "Asia/Aqtobe"],
  KG: ["Кыргызстан", "KGS", "+996 ___ ___-___", "+996 700 123-456", "Asia/Bishkek"],
  AM: ["Армения", "AMD", "+374 __ ___-___", "+374 91 123-456", "Asia/Yerevan"],
  AZ: ["Азербайджан", "AZN", "+994 __ ___-__-__", "+994 50 123-45-67", "Asia/Baku"],
  MD: ["Молдова", "MDL", "+373 __ ___-___", "+373 69 123-456", "Europe/Chisinau"],
  TJ: ["Таджикистан", "TJS", "+992 __ ___-__-__", "+992 90 123-45-67", "Asia/Dushanbe"],
  UZ: ["Узбекистан", "UZS", "+998 __ ___-__-__", "+998 90 123-45-67", "Asia/Tashkent", "Asia/Samarkand"],
  TM: ["Туркменистан", "TMT", "+993 __ __-__-__", "+993 65 12-34-56", "Asia/Ashgabat"],
  GE: ["Грузия", "GEL", "+995 ___ __-__-__", "+995 555 12-34-56", "Asia/Tbilisi"],
  UA: ["Украина", "UAH", "+380 __ ___-__-__", "+380 50 123-45-67", "Europe/Kyiv"],
};

/** In the order in which they are offered. */
export const COUNTRY_CODES: readonly string[] = Object.keys(ROWS);

/** A country that is not in the list is treated as Russia in everything but its code. */
export function cityCountryProfile(code: string): CityCountryProfile {
  const known = code.trim().toUpperCase() || "RU";
  const [title, currency, phone, phoneExample, ...zones] = ROWS[known] ?? (ROWS.RU as Row);
  return {
    code: known,
    title,
    currency,
    locale: `ru-${ROWS[known] ? known : "RU"}`,
    phone,
    phoneExample,
    address: ADDRESS,
    integrations: known === "UA" ? ["telegram"] : ["telegram", "vk"],
    zones,
  };
}
