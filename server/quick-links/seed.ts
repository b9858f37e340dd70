/*
 * Builds the links that a world starts with, using the codes of its own cities as keys.
 */
import type { CityLinks } from "../../contracts/documents";
import type { World } from "../ground/world";
import type { Links } from "./routes";

/** Two cities of three have groups; one of them only on Telegram. */
export function seedLinks({ cities }: World): Links {
  const groups = cities.flatMap(({ code }, place): [string, CityLinks][] => {
    // Places 0 and 3 get both groups, place 1 only `tg`, place 2 none. The empty list vanishes in
    // `flatMap`, so such a city has no entry in the map.
    if (place % 3 === 2) return [];
    const tg = `https://t.example/tarkel_${code}`;
    return [[code, place % 3 ? { tg } : { tg, vk: `https://vk.example/tarkel_${code}` }]];
  });
  return {
    site: "https://tarkel.example/",
    app: "https://app.tarkel.example/",
    tg: "https://t.example/tarkel",
    vk: "",
    cities: new Map(groups),
    custom: [{ label: "Заказ формы", url: "https://forma.example/tarkel" }],
  };
}
