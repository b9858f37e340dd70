import type { CityLinks, CustomLink, QuickLinksRecord } from "../../../contracts/documents";
import type { Reply } from "../../../contracts/reply";
import { asRecord, asRecords, asText } from "../../../lib/parse";

export type QuickLinks = Omit<QuickLinksRecord, "ok">;

/** One address that can be edited in place: the company's own, or a group of a city. */
export type LinkToken = "site" | "app" | "tg" | "vk" | `city:${string}:${keyof CityLinks}`;

export function parseLinks(reply: Reply): QuickLinks {
  const cities = Object.entries(asRecord(reply.cities)).map(([code, links]): [string, CityLinks] => {
    const { tg, vk } = asRecord(links);
    return [code, { tg: asText(tg), vk: asText(vk) }];
  });
  return {
    site: asText(reply.site),
    app: asText(reply.app),
    tg: asText(reply.tg),
    vk: asText(reply.vk),
    cities: Object.fromEntries(cities),
    custom: asRecords(reply.custom).map(({ label, url }) => ({ label: asText(label), url: asText(url) })),
  };
}

/** "city:severogorsk:tg" in its parts; nothing for a link of the company. */
export function cityOfToken(token: string): { code: string; kind: keyof CityLinks } | undefined {
  const [, code, kind] = /^city:(.+):(tg|vk)$/.exec(token) ?? [];
  return code && (kind === "tg" || kind === "vk") ? { code, kind } : undefined;
}

export function quickLinkCurrentValue(links: QuickLinks, token: string): string {
  const city = cityOfToken(token);
  if (city) return links.cities[city.code]?.[city.kind] ?? "";
  return token === "site" || token === "app" || token === "tg" || token === "vk" ? links[token] : "";
}

/** The one member that a change sends. */
export function changeOfToken(token: string, url: string): object {
  const city = cityOfToken(token);
  return city ? { cities: { [city.code]: { [city.kind]: url } } } : { [token]: url };
}

export const isSameLink = (one: CustomLink, other: CustomLink) => one.label === other.label && one.url === other.url;

/** Anything else that was saved as an address shows as plain text. */
export const isWebAddress = (url: string) => /^https?:\/\//i.test(url);
