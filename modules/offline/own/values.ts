// What a reply lets the device keep. Without the server's capability for exactly this person it is nothing.
import type { GalleryBaseline, PortalGalleryRow } from "../../../contracts/galleries";
import type { OwnContacts, OwnSection, OwnValues } from "../../../contracts/own-offline";
import type { SignedInProfile } from "../../../contracts/profile";
import { isUserId } from "../../../lib/domain/identity";
import { GALLERY_TITLE_LENGTH, LISTED_GALLERIES } from "../../../lib/domain/own-writes";
import { asNumber, asRecord, asText, isCount, isRecord } from "../../../lib/parse";
import { outbox } from "./acting";

type Fields = Record<string, unknown>;
type Profile = SignedInProfile | undefined;

const CONTACTS = ["full_name", "telegram", "vk_user_id"] as const;
/**
 * Members copied as they are when they hold no object. A new one is not kept on the device until
 * it is named here.
 */
const PLAIN_FIELDS =
  "amount paid workflowStatus reviewedCount sentBackCount averageRating viewCount downloadCount canExtend clientKey".split(
    " ",
  );

/**
 * A closed shape: all three members must be present, though each may be null, and any further
 * member refuses the whole.
 */
export function isContacts(value: unknown): value is OwnContacts {
  const { full_name, telegram, vk_user_id, ...rest } = asRecord(value);
  const areTexts = [full_name, telegram].every((each) => each === null || typeof each === "string");
  return areTexts && (vk_user_id === null || (isCount(vk_user_id) && vk_user_id > 0)) && !Object.keys(rest).length;
}

const capabilityOf = (section: OwnSection, reply: Fields) =>
  section === "profile" ? reply.offlineProfile : reply.offlineGallery;

function ownerOf(profile: Profile) {
  const principal = outbox().actingPrincipal(profile);
  return { principal, employeeId: asText(profile?.employee_id), city: profile?.city ?? "" };
}

/** The reply grants offline writes, but to somebody else: the session is no longer this page's. */
export function isForeign(section: OwnSection, reply: Fields, profile: Profile = outbox().actingProfile()): boolean {
  const capability = capabilityOf(section, reply);
  // A reply without a capability is not foreign, it merely grants nothing; ownValue turns it away
  // by its protocol.
  if (!isRecord(capability)) return false;
  const { principal, employeeId, city } = ownerOf(profile);
  const named = section === "profile" ? capability.accountPrincipal : capability.actorRef;
  // Strict, against an id made into text: a capability with the number 7 would not match "7" and
  // would count as somebody else's.
  return named !== principal || capability.employeeId !== employeeId || capability.city !== city;
}

function profileValue(reply: Fields, profile: Profile): OwnValues["profile"] | null {
  const { capability, expectedCurrent } = asRecord(reply.offlineProfile);
  const employee = asRecord(reply.employee);
  const { principal, employeeId, city } = ownerOf(profile);
  if (capability !== "profile.contacts" || !isContacts(expectedCurrent)) return null;
  // The contacts shown and the baseline for later edits must agree, or an edit would start from
  // values that the person did not see.
  if (asText(employee.id) !== employeeId || CONTACTS.some((name) => employee[name] !== expectedCurrent[name]))
    return null;
  // Built anew from checked members, so whatever else the reply holds stays off the device.
  return {
    ok: true,
    employee: { id: employeeId, city, ...expectedCurrent },
    offlineProfile: { protocol: 1, capability, employeeId, city, accountPrincipal: principal, expectedCurrent },
  };
}

const isBaseline = (value: unknown): value is GalleryBaseline => isRecord(asRecord(value).gallery);

export function keptRow(listed: unknown, city: string): PortalGalleryRow {
  const row = asRecord(listed);
  const { offlineState, token } = row;
  // The engine is asked about this row alone, hence the first result. Without the engine there is
  // no lease, and the row is kept without its offline state.
  const lease = globalThis.TarkelOfflineOperations?.capabilities({ galleries: [row] })[0];
  const plain = Object.entries(row).filter(
    ([name, value]) => PLAIN_FIELDS.includes(name) && (value === null || typeof value !== "object"),
  );
  // State and lease go together or not at all, and as a clone that shares nothing with the reply.
  // A token of another form becomes an empty text and does not refuse the row. The plain members
  // come last but share no name with those above.
  return {
    id: asText(row.id),
    title: asText(row.title) || "Галерея",
    ...(lease?.city === city &&
      isBaseline(offlineState) &&
      structuredClone({ offlineState, _offlineOperations: lease })),
    token: typeof token === "string" && /^[\w-]{16,128}$/.test(token) ? token : "",
    photoCount: asNumber(row.photoCount),
    expiresAt: asText(row.expiresAt),
    ...Object.fromEntries(plain),
  };
}

function galleriesValue({ galleries: listed }: Fields, profile: Profile): OwnValues["galleries"] | null {
  if (!Array.isArray(listed) || listed.length > LISTED_GALLERIES) return null;
  const { principal, employeeId, city } = ownerOf(profile);
  const galleries = listed.map((row) => keptRow(row, city));
  // One unsound row refuses the whole list, since a list with a gap would look like a gallery that
  // was deleted.
  const isSound = galleries.every(
    ({ id, title, photoCount }) => isUserId(id) && title.length <= GALLERY_TITLE_LENGTH && photoCount >= 0,
  );
  return isSound
    ? { ok: true, galleries, offlineGallery: { protocol: 1, employeeId, city, actorRef: principal } }
    : null;
}

const READERS: { [Section in OwnSection]: (reply: Fields, profile: Profile) => OwnValues[Section] | null } = {
  profile: profileValue,
  galleries: galleriesValue,
};

/**
 * Used both for a fresh reply and for a stored value when it is read back. What a reader returns
 * must therefore pass the same checks again, which is why each result carries ok and a full
 * capability with protocol 1. Tightening a rule here also makes stored copies that break it
 * unusable.
 */
export function ownValue<Section extends OwnSection>(
  section: Section,
  data: unknown,
  profile: Profile = outbox().actingProfile(),
): OwnValues[Section] | null {
  const reply = asRecord(data);
  // The mark of a saved copy is refused, for otherwise a copy stored again would get a new date
  // and outlive its 24 hours.
  if (!outbox().canWriteOwn(profile) || reply.ok !== true || Object.hasOwn(reply, "offlineSavedAt")) return null;
  if (asRecord(capabilityOf(section, reply)).protocol !== 1 || isForeign(section, reply, profile)) return null;
  return READERS[section](reply, profile);
}
