/*
 * Reads people and the team template from the server; the reads share one request helper that
 * bypasses the browser's cache, and namedMembers joins the two into members ready for the editor.
 */
import type { CityPerson, CityProvisionTemplate } from "../../../contracts/cities";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { accepted, exchange, withQuery } from "../../../lib/net/api";
import { memberOf, type TeamMember } from "./member";

export async function askCities(host: Host, path: string, failure: string, signal?: AbortSignal): Promise<Reply> {
  return accepted(await exchange(host.transport, path, { cache: "no-store", signal }), failure);
}

export async function findPeople(host: Host, query: string, signal?: AbortSignal): Promise<CityPerson[]> {
  const reply = await askCities(
    host,
    withQuery("/api/city-provision/people", { q: query }),
    "Поиск недоступен",
    signal,
  );
  return reply.items as CityPerson[];
}

export async function readTemplate(host: Host): Promise<CityProvisionTemplate> {
  const reply = await askCities(host, "/api/city-provision/template", "Не удалось загрузить шаблон");
  return reply.template as CityProvisionTemplate;
}

/** The template knows its people by number only. Whoever is not found keeps what it has. */
export function namedMembers(host: Host, { members }: CityProvisionTemplate): Promise<TeamMember[]> {
  return Promise.all(
    members.map(async (member) => {
      // A failed search counts as nobody found; otherwise one rejection would lose the whole
      // template.
      const people = await findPeople(host, member.tgId).catch(() => []);
      // The search may bring others, hence the exact id. The template's record is spread last, so
      // its roles win over the found person's.
      return memberOf({ ...people.find(({ tgId }) => tgId === member.tgId), ...member }, true);
    }),
  );
}
