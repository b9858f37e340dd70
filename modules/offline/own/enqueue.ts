/*
 * Turns what a person typed or picked for their own account into a write that can wait in the
 * outbox. A composer picked by kind checks the fields and gives a path with the body's own
 * members; the common stamps are then added and queueWrite takes the result. No write is composed
 * without a saved, still valid copy of the section it belongs to. The way back is for a profile
 * edit that met a conflict: its fields become a draft, and the row is then discarded.
 */
import type { OutboxEntry, OutboxWrite, OwnKind, WriteAuthority, WriteBody } from "../../../contracts/outbox";
import type { OwnFields } from "../../../contracts/own-offline";
import { sha256Hex } from "../../../lib/canonical-json";
import { galleryPhotosPath } from "../../../lib/domain/own-writes";
import { newClientKey } from "../../../lib/net/client-key";
import { asText } from "../../../lib/parse";
import { acting, outbox, PATHS, sectionOf } from "./acting";
import { isKnownGallery } from "./galleries";
import { isQueueablePhoto } from "./queueable";
import { saved } from "./snapshots";

/**
 * Resolves to the path and the body without its stamps. The principal goes into the body as
 * expectedAccountPrincipal for the profile and as expectedActorId for galleries, the names that
 * the checks on queued bodies look for.
 */
type Composer<Kind extends OwnKind> = (fields: OwnFields[Kind], principal: string) => Promise<[string, WriteBody]>;

const NOT_READ = "Сначала откройте этот раздел с интернетом. Локальный доступ — 24 часа";

/** Nothing for a blank field: the server then keeps the contact that it has. */
function telegramOf(typed = ""): string | undefined {
  if (!typed.trim()) return undefined;
  const handle = typed.replace(/^[\s@]+/, "").trim();
  if (!handle) throw new Error("Укажите Telegram после @ или оставьте поле пустым");
  return `@${handle}`;
}

const COMPOSERS: { [Kind in OwnKind]: Composer<Kind> } = {
  async "profile-edit"(fields, expectedAccountPrincipal) {
    // The contacts that the form started from win over the saved ones: a draft brought back after
    // a conflict keeps its own baseline.
    const expectedCurrent = fields.expectedCurrent ?? (await saved("profile"))?.value.offlineProfile.expectedCurrent;
    if (!expectedCurrent) throw new Error(NOT_READ);
    const full_name = fields.full_name.trim().replace(/\s+/g, " ");
    const telegram = telegramOf(fields.telegram);
    const { vk_user_id } = expectedCurrent;
    // Compared as text, so 15 and "15" are the same. The body then takes the baseline's own value,
    // because a queued edit must match it strictly.
    if (fields.vk_user_id !== undefined && asText(fields.vk_user_id) !== asText(vk_user_id)) {
      throw new Error("Изменение VK требует интернет-соединения");
    }
    const contacts = { full_name, ...(telegram && { telegram }), vk_user_id };
    return [PATHS.profile, { expectedAccountPrincipal, expectedCurrent: { ...expectedCurrent }, ...contacts }];
  },

  "gallery-create": async ({ title }, expectedActorId) => [PATHS.galleries, { expectedActorId, title: title.trim() }],

  async "gallery-photo"({ galleryId, file: chosen, filename }, expectedActorId) {
    if (!(await isKnownGallery(galleryId))) throw new Error("Исходная галерея не подтверждена");
    if (!isQueueablePhoto(chosen)) throw new Error("Подготовьте изображение размером до 1,8 МБ");
    // A copy: a picked file may be gone from the phone before it is sent.
    const content = await chosen.arrayBuffer();
    const file = new Blob([content], { type: chosen.type });
    // Size and hash come from the same bytes as the copied Blob; a body whose byte count differs
    // from its file is not queueable.
    const facts = { filename: filename || "photo.jpg", bytes: file.size, sha256: await sha256Hex(content) };
    return [galleryPhotosPath(galleryId), { expectedActorId, file, ...facts }];
  },
};

export async function authorityFor({ meta }: Pick<OutboxWrite, "meta">): Promise<WriteAuthority> {
  const snapshot = await saved(sectionOf(meta.kind));
  if (!snapshot) throw new Error(NOT_READ);
  return snapshot;
}

export async function enqueue<Kind extends OwnKind>(kind: Kind, fields: OwnFields[Kind]): Promise<OutboxEntry> {
  const { canWriteOwn, actingProfile, actingPrincipal, queueWrite, flushQueue } = outbox();
  // An own-property check, so that an inherited name such as "toString" does not pass for a kind.
  if (!Object.hasOwn(COMPOSERS, kind) || !canWriteOwn())
    throw new Error("Для этого действия нужен собственный профиль");
  const { actorRef, personalScope } = acting();
  const meta = { kind, actorRef, personalScope };
  const authority = await authorityFor({ meta });
  const profile = actingProfile();
  const stamps = {
    offlineProtocol: 1,
    clientKey: fields.clientKey || newClientKey(),
    expectedEmployeeId: asText(profile?.employee_id),
    city: profile?.city,
  };
  const [path, own] = await COMPOSERS[kind](fields, actingPrincipal());
  // Composing may read storage or hash a whole photo, and meanwhile the lease can run out or the
  // account change. The authority taken before is therefore asked again just before queueing.
  if (!authority.valid()) throw new Error("Локальный доступ изменился");
  const entry = await queueWrite(path, { ...stamps, ...own }, meta);
  // Not awaited: the caller gets its entry once it is queued, however long sending takes.
  if (navigator.onLine) void flushQueue();
  return entry;
}

/** A contact edit that met other contacts on the server leaves the outbox, but what was typed stays as a draft. */
export async function recoverProfile(row: OutboxEntry): Promise<boolean> {
  const { snapshotRow, discardRejected } = outbox();
  const { actorRef, personalScope, epoch, holds } = acting();
  const isConflict =
    row.meta.kind === "profile-edit" && row.status === "failed" && row.conflict?.code === "PROFILE_CONFLICT";
  if (!isConflict || row.meta.personalScope !== personalScope || !holds()) return false;
  const { full_name, telegram = "", expectedCurrent } = row.body;
  const draft = { schema: 1, personalScope, fields: { full_name, telegram, expectedCurrent }, savedAt: Date.now() };
  // The draft goes first. If storing it fails, the row is still in the outbox and the typed text
  // is not lost.
  await snapshotRow(`own-draft|${personalScope}|profile`, draft, holds);
  return discardRejected(row, { actor: actorRef, epoch, personalScope });
}
