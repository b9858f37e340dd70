// A view's read brings only its own sections, so they are put together; but only when they show one state of the data.
import type { RegionalCity, RegionalRecord, RegionalSummary } from "../../../contracts/regional";
import { isSavedRead, sameDisplayObservation } from "../../../lib/net/read-boundary";

/** Whose cities these are. While it stays, what the person has opened stays open. */
export function scopeOf({ uid, cityCodes }: RegionalRecord): string | undefined {
  if (!Array.isArray(cityCodes)) return undefined;
  return JSON.stringify([String(uid), [...new Set(cityCodes.map((code) => code.trim().toLowerCase()))].sort()]);
}

function isSameMonth(drawn: RegionalSummary, reply: RegionalSummary): boolean {
  const scope = scopeOf(reply.regional);
  return (
    drawn.month === reply.month &&
    scope !== undefined &&
    scope === scopeOf(drawn.regional) &&
    isSavedRead(drawn) === isSavedRead(reply) &&
    sameDisplayObservation(drawn, reply)
  );
}

/** The team's reply names the cities and holds no figure of them. Nothing when it names one that is not drawn. */
function withTeam(drawn: RegionalRecord, team: RegionalRecord): RegionalRecord | undefined {
  const cities = team.cities.flatMap(({ code, id, title }): RegionalCity[] => {
    const known = drawn.cities.find((city) => city.code === code);
    return known ? [{ ...known, code, id, title }] : [];
  });
  if (cities.length < team.cities.length) return undefined;
  const { uid, accountId, displayName, fullName, username, avatar, resolved, selectedDate, leaders } = team;
  const { cityCodes, regionalCityCodes, regionalDirectorCityCodes } = team;
  const person = { uid, accountId, displayName, fullName, username, avatar, resolved, selectedDate };
  return { ...drawn, ...person, cityCodes, regionalCityCodes, regionalDirectorCityCodes, leaders, cities };
}

export function mergeMonth(drawn: RegionalSummary | undefined, reply: RegionalSummary): RegionalSummary {
  if (!drawn || !isSameMonth(drawn, reply)) return reply;
  const { loadedSections: sections } = reply;
  const isTeamOnly = sections.includes("team") && !sections.includes("summary") && !sections.includes("finance");
  const regional = isTeamOnly ? withTeam(drawn.regional, reply.regional) : { ...drawn.regional, ...reply.regional };
  if (!regional) return reply;
  return {
    ...drawn,
    ...reply,
    regional,
    loadedSections: [...new Set([...drawn.loadedSections, ...sections])],
    sectionState: { ...drawn.sectionState, ...reply.sectionState },
  };
}
