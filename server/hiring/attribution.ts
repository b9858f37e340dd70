// Where a candidate first came from. Recruiters are paid by it, so a change of source or recruiter needs a reason.
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { partedNotes, storedText } from "../../lib/domain/hiring-fields";
import { asText } from "../../lib/parse";
import { demandRevision, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import type { City } from "../ground/world";
import { type Attribution, recruitersOf, sourcesOf } from "./records";

/**
 * It is recognised by identity: `before === UNKNOWN` marks a new candidate, so a copy of it would
 * not do.
 */
const UNKNOWN: Attribution = {
  sourceCode: "",
  recruiterEmployeeId: "",
  sourceCampaign: "",
  sourceDetail: "",
  revision: 0,
};

const textOf = (field: string, value: unknown) => storedText("lead", field, asText(value));

function readNotes(input: Body, { sourceCampaign, sourceDetail }: Attribution) {
  const note = (value: unknown) => textOf("campaignDetail", value);
  // Either field replaces both notes: the one left out is not kept from before.
  if (input.sourceCampaign !== undefined || input.sourceDetail !== undefined)
    return { sourceCampaign: note(input.sourceCampaign), sourceDetail: note(input.sourceDetail) };
  if (input.campaignDetail === undefined) return { sourceCampaign, sourceDetail };
  return partedNotes(note(input.campaignDetail), { sourceCampaign, sourceDetail });
}

/** What was chosen without a network still counts when the source has been switched off since: no candidate is lost. */
export function readAttribution(city: City, input: Body, before = UNKNOWN): Attribution {
  const hasWaited = input.offlineProtocol !== undefined;
  const sourceCode = textOf("sourceCode", input.sourceCode);
  // Leaving the recruiter out keeps the present one, while an empty value clears it.
  const recruiterEmployeeId =
    input.recruiterEmployeeId === undefined ? before.recruiterEmployeeId : asText(input.recruiterEmployeeId).trim();
  // A new candidate needs a source, and one who has a source cannot lose it. A candidate who never
  // had one may stay without.
  if (!sourceCode && (before === UNKNOWN || before.sourceCode)) throw new Refusal(422, "Выбери источник кандидата");
  const isSource = sourcesOf(city).some(({ code, enabled }) => code === sourceCode && (enabled || hasWaited));
  // A choice that waited offline may name any employee of the city, not just its present
  // recruiters.
  const isRecruiter = (hasWaited ? city.employees : recruitersOf(city)).some(({ id }) => id === recruiterEmployeeId);
  // What the card already holds stays acceptable after it has left the lists, so that a correction
  // of the notes is not refused for an old source.
  const isKnown =
    (isSource || sourceCode === before.sourceCode) &&
    (isRecruiter || ["", before.recruiterEmployeeId].includes(recruiterEmployeeId));
  if (!isKnown) throw new Refusal(422, "Источник или рекрутёр не относятся к выбранному городу");
  // The revision is carried over unchanged, or readCorrection would find a difference every time.
  return { sourceCode, recruiterEmployeeId, ...readNotes(input, before), revision: before.revision };
}

/** The attribution as it stands when the body names none. */
export function readCorrection(
  city: City,
  input: Body,
  before: Attribution,
): { attribution: Attribution; reason: string } {
  // The source code decides: a body with a new recruiter but no source code corrects nothing.
  if (input.sourceCode === undefined) return { attribution: before, reason: "" };
  demandRevision(input.revision, before.revision, "Источник уже изменён коллегой. Сверь данные и сохрани ещё раз");
  const next = readAttribution(city, input, before);
  const reason = readText(input.reason, "Причина", 1000).trim();
  // Changed notes need no reason, and neither does the first source of a card that had none.
  const isReassigned = next.sourceCode !== before.sourceCode || next.recruiterEmployeeId !== before.recruiterEmployeeId;
  if (isReassigned && before.sourceCode && !reason) throw new Refusal(422, "Укажи причину исправления атрибуции");
  // If nothing differs, the revision stays, say, at 3 and colleagues' cards remain current. Any
  // change makes it 4.
  return {
    attribution: isCanonicallyEqual(next, before) ? before : { ...next, revision: before.revision + 1 },
    reason,
  };
}
