// The drafts laid against what the reads offer: what the forms show, and what a command is made from.
import type { DuelSideKind, EligibleCity, NetworkDuelCandidate } from "../../../contracts/arena";
import { asNumber } from "../../../lib/parse";
import type { ArenaModel } from "../model";
import { arenaNetworkDuels } from "../network";
import { type CityDuelDraft, cityDuelDraft, duelDraftFor, type PhotographerDuelDraft } from "./drafts";

export type Candidate = Omit<NetworkDuelCandidate, "name">;

export interface Drafts {
  photo: PhotographerDuelDraft;
  city: CityDuelDraft;
}

export interface Composition extends Drafts {
  candidates: Candidate[];
  /** Those of the candidates that the draft names, in its order. */
  chosen: Candidate[];
  cities: EligibleCity[];
  mayCrossCities: boolean;
  photoCurrency: string;
  cityCurrency: string;
  searches: Readonly<Record<DuelSideKind, string>>;
}

/** Whoever has played for money today, a final included, is not offered again. */
function localCandidates(model: ArenaModel): Candidate[] {
  const { workspace, city, date } = model;
  const duels = [...(workspace.data?.duels ?? []), ...arenaNetworkDuels(model).photo];
  // A cancelled duel frees its people, while any other status keeps them occupied, so a new status
  // would count as occupied too.
  const occupied = duels.flatMap(({ status, participants }) => (status === "cancelled" ? [] : participants));
  // Keyed by employee, so that several shifts of one person make one candidate. Shifts of 3000 and
  // 2000 end as a single entry with 5000, because each turn adds to the revenue already stored.
  const free = new Map<string, Candidate>();
  for (const { employee_id, employee_name: employee, revenue } of workspace.data?.shifts ?? []) {
    if (!employee_id || occupied.some(({ employeeId }) => employeeId === employee_id)) continue;
    const place = { city: city.code, cityTitle: city.title, businessDate: date, currencyCode: city.currency };
    free.set(employee_id, {
      ...place,
      employee_id,
      employee,
      revenue: asNumber(revenue) + (free.get(employee_id)?.revenue ?? 0),
    });
  }
  return [...free.values()];
}

export function compositionOf(model: ArenaModel, drafts: Drafts, searches: Composition["searches"]): Composition {
  const day = model.workspace.data;
  const mayCrossCities = day?.canCreateCrossCity === true && !model.isObserver;
  // The draft holds the wish, and the permission decides. The result is laid over the draft below,
  // so the list, the window and the stake wording follow the same answer.
  const crossCity = drafts.photo.crossCity && mayCrossCities;
  // Has no value until the read in question has data, which differs from an empty list: without a
  // value nobody is dropped from the draft, with an empty list everybody is.
  const known = crossCity ? model.candidates.data?.items : day && localCandidates(model);
  const photo = duelDraftFor(
    { ...drafts.photo, crossCity },
    known?.map(({ employee_id }) => employee_id),
  );
  const candidates = known ?? [];
  // Follows the draft's order, not the list's. An id without a candidate is skipped, so before the
  // list arrives the draft may name two people while nobody is chosen here.
  const chosen = photo.participantEmployeeIds.flatMap(
    (id) => candidates.find(({ employee_id }) => employee_id === id) ?? [],
  );
  const cities = model.cityDuels.data?.eligibleCities;
  return {
    photo,
    city: cityDuelDraft(
      drafts.city,
      cities?.map(({ code }) => code),
    ),
    candidates,
    chosen,
    cities: cities ?? [],
    mayCrossCities,
    photoCurrency: chosen[0]?.currencyCode ?? model.city.currency,
    cityCurrency: model.cityDuels.data?.currencyCode ?? model.city.currency,
    searches,
  };
}
