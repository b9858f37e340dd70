// Seasons and saved conditions, whatever their server leaves out.
import type { DuelSeason, DuelTemplate, SeasonStatus } from "../../../contracts/arena-league";
import { asRecord, asText } from "../../../lib/parse";
import { type Fields, kindOf } from "./finals";

/**
 * The text members go through asText, and the status is then only cast, so a status that
 * SeasonStatus lacks is handed on as it is.
 */
export function readSeason({ id, title, status, startsOn, endsOn, _offlineCurrent }: Fields): DuelSeason {
  return {
    id: asText(id),
    title: asText(title),
    status: asText(status) as SeasonStatus,
    startsOn: asText(startsOn),
    endsOn: asText(endsOn),
    _offlineCurrent: _offlineCurrent as DuelSeason["_offlineCurrent"],
  };
}

/**
 * The conditions and `_offlineCurrent` are cast, not checked member by member, so code that reads
 * them must not take their declared shape as proven.
 */
export function readTemplate({ id, kind, title, updatedAt, conditions, _offlineCurrent }: Fields): DuelTemplate {
  return {
    id: asText(id),
    kind: kindOf(kind),
    title: asText(title),
    updatedAt: asText(updatedAt),
    // The forms judge each condition anew.
    conditions: asRecord(conditions) as unknown as DuelTemplate["conditions"],
    _offlineCurrent: _offlineCurrent as DuelTemplate["_offlineCurrent"],
  };
}
