// The company's public addresses and each city's groups. They are kept as typed: the screen links only http and https.
import type { CityLinks, CustomLink, QuickLinksRecord } from "../../contracts/documents";
import { asRecord, asText, isRecord } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandUnmoved, readRecords, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { demandCity, isManagement, managesUsers, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, World } from "../ground/world";
import { seedLinks } from "./seed";

/**
 * These names are at once the fields of `Links` and the keys that PUT accepts, so a name added
 * here also needs a value in the seed.
 */
const COMPANY = ["site", "app", "tg", "vk"] as const;
const GROUPS = ["tg", "vk"] as const;

export interface Links extends Record<(typeof COMPANY)[number], string> {
  cities: Map<string, CityLinks>;
  custom: CustomLink[];
}

const linksOf = worldRecords("quick-links.links", seedLinks);

const trail = auditTrail<{ world: World; city: City | null }>({
  entity: "quick_links",
  right: isManagement,
  // The fields are a fresh copy, so a description taken before a change keeps the old values. A
  // city without links gives an empty record; no city means the company's own links, custom ones
  // included.
  describe({ world, city }) {
    const { cities, ...company } = linksOf(world);
    const fields: Body = city ? { ...cities.get(city.code) } : company;
    return { id: city?.code ?? "company", city, fields, target: { route: "documents", recordLabel: "Ссылки" } };
  },
});

/**
 * The company's links go out whole, the cities' only for those that the account may see. A visible
 * city without links appears as an empty record.
 */
function linksReply({ world, account }: Call): QuickLinksRecord {
  const { cities, ...company } = linksOf(world);
  const own = visibleCities(world, account).map(({ code }) => [code, cities.get(code) ?? {}]);
  return { ok: true, ...company, cities: Object.fromEntries(own) };
}

const readLink = (value: unknown) => readText(value, "Ссылка", 2000).trim();

function changeCity(call: Call, sent: unknown): void {
  const { world, account } = call;
  // Exactly one city may be sent: `{ aksai: { tg: "…" } }` gives the code `aksai`. An empty record
  // leaves `code` undefined, so no city is found; a second city lands in `others`. Both end in
  // 422.
  const [[code, links] = [], ...others] = Object.entries(asRecord(sent));
  const city = world.cities.find((known) => known.code === code);
  const group = GROUPS.find((each) => isRecord(links) && each in links);
  if (!city || !group || others.length) throw new Refusal(422, "Выбери одну ссылку города");
  // The route itself asks only for `managesUsers`, so the right to this very city is asked here,
  // before the link is read or stored.
  demandCity(account, city);
  const url = readLink(asRecord(links)[group]);
  const { cities } = linksOf(world);
  trail.changed(call, { world, city }, { action: "quick_links.update" }, () =>
    cities.set(city.code, { ...cities.get(city.code), [group]: url }),
  );
}

/**
 * The list replaces the stored one as a whole, so adding one link means sending all of them.
 */
function readCustom(value: unknown): CustomLink[] {
  return readRecords(value, "Другие ссылки", 100).map(({ label, url }) => ({
    label: readText(label, "Название", 200).trim(),
    url: readLink(url),
  }));
}

export const routes = [
  read("GET /api/quick-links", { who: isManagement, find: noCity, reply: linksReply }),
  write("PUT /api/quick-links", {
    who: managesUsers,
    find: noCity,
    apply(call) {
      const { world, body } = call;
      // Keeps only the known names, so an accompanying `before` does no harm. `{ tg, before }`
      // gives `tg`; `{ tg, vk }` leaves one in `others` and is refused, as is a body with no known
      // name.
      const [name, ...others] = ["cities", "custom", ...COMPANY].filter((each) => each in body);
      if (!name || others.length) throw new Refusal(422, "Меняй по одной ссылке");
      if (name === "cities") changeCity(call, body.cities);
      else {
        const change = { [name]: name === "custom" ? readCustom(body.custom) : readLink(asText(body[name])) };
        const present: Body = { ...linksOf(world) };
        // Runs ahead of the write and gets the named link as it stands and as wanted, so a refusal
        // leaves the stored links untouched.
        demandUnmoved(body, { [name]: present[name] }, change, linksReply(call), trail.lastChange(call, "company"));
        trail.changed(call, { world, city: null }, { action: "quick_links.update" }, () =>
          Object.assign(linksOf(world), change),
        );
      }
      return linksReply(call);
    },
  }),
];
