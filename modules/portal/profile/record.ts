// The profile's read. It is the one source of the cabinet's employee record, so it also runs while another tab shows.
import type { Host } from "../../../contracts/host";
import type { OfflineCommandOptions } from "../../../contracts/offline-operations";
import type { CabinetAccount, OwnEmployee } from "../../../contracts/portal-profile";
import type { Reply } from "../../../contracts/reply";
import { SECTION_IS_UPDATING } from "../../../lib/domain/own-writes";
import { globals } from "../../../lib/globals";
import { asNumber, asRecord, asText, errorMessage, isRecord } from "../../../lib/parse";
import { createRead, type Read, type ReadOptions } from "../../../lib/screen/read";
import { myUrl } from "../cabinet";
import { renderPortalHeader } from "../frame/header";

export const PROFILE_PATH = "/api/my/profile";
/** After a receipt the offline layer reads the profile too, and the later of two reads wins. */
const READ_TRIES = 3;

export interface Profile {
  employee: OwnEmployee;
  account: CabinetAccount;
  /** The device's copy, which may hold nothing but the contacts. */
  isSaved: boolean;
  /** What a queued change of the contacts or the photo stands on. */
  context?: Omit<OfflineCommandOptions, "operation">;
}

function isOwnCabinet(): boolean {
  return !globals.state.portalAs && globals.state.profile?.role === "employee";
}

/** False with offline access switched off, or on a device that stores nothing: writes then go out directly. */
export async function canQueue(): Promise<boolean> {
  return isOwnCabinet() && Boolean(await globalThis.TarkelPWA?.savedOwn("profile").catch(() => null));
}

export function parseAccount(value: unknown): CabinetAccount {
  const { username, has_password, telegram_verified } = asRecord(value);
  return {
    username: asText(username).replace(/^@+/, ""),
    has_password: Boolean(has_password),
    telegram_verified: Boolean(telegram_verified),
  };
}

function parseEmployee(row: Record<string, unknown>): OwnEmployee {
  return {
    id: asText(row.id ?? row.employee_id),
    city: asText(row.city),
    level_code: asText(row.level_code),
    full_name: asText(row.full_name) || null,
    telegram: asText(row.telegram) || null,
    vk_user_id: asNumber(row.vk_user_id) || null,
    has_avatar: Boolean(row.has_avatar),
    avatar_version: asNumber(row.avatar_version),
  };
}

function contextOf({ offlineOperations, offlineCurrent, offlineEntityKey }: Reply): Profile["context"] {
  if (!isOwnCabinet() || asRecord(offlineOperations).protocol !== 3) return undefined;
  return { city: "personal", current: offlineCurrent, entityKey: asText(offlineEntityKey), readPath: PROFILE_PATH };
}

function parseProfile(reply: Reply): Profile {
  const isSaved = reply.offlineSavedAt !== undefined;
  if (isSaved && !(reply.employee && reply.offlineProfile && isOwnCabinet())) {
    throw new Error("Нет сохранённых собственных контактов");
  }
  if (!isRecord(reply.employee)) throw new Error("Профиль вернул неполные данные");
  const employee = parseEmployee(reply.employee);
  if (isOwnCabinet() && employee.id !== asText(globals.state.profile?.employee_id)) {
    throw new Error("Аккаунт изменился. Обнови профиль.");
  }
  return { employee, account: parseAccount(reply.account), isSaved, context: contextOf(reply) };
}

function publish({ employee }: Profile): void {
  const { state } = globals;
  state.portalEmployee = { ...employee, full_name: employee.full_name ?? "" };
  if (state.portalAs) state.portalPreviewEmployee = state.portalEmployee;
  renderPortalHeader();
}

export function createProfileRead(
  host: Host,
  view: Required<Pick<ReadOptions<Profile>, "paint">> & Pick<ReadOptions<Profile>, "onStatus">,
): Read<Profile> {
  async function request(input: RequestInfo | URL, init?: RequestInit, triesLeft = READ_TRIES): Promise<Response> {
    // The repeats of a cabinet that has ended would overtake the next one's read.
    host.signal.throwIfAborted();
    const outbox = globalThis.TarkelPWA;
    if (!outbox || !isOwnCabinet()) return host.transport.request(input, init);
    try {
      return await outbox.readOwn("profile", init);
    } catch (error) {
      if (triesLeft <= 1 || errorMessage(error, "") !== SECTION_IS_UPDATING) throw error;
      return request(input, init, triesLeft - 1);
    }
  }

  return createRead(
    { ...host, transport: { ...host.transport, request } },
    {
      url: () => myUrl(PROFILE_PATH),
      bare: true,
      parse: parseProfile,
      paint(profile) {
        if (profile && !profile.isSaved) publish(profile);
        view.paint(profile);
      },
      onStatus: view.onStatus,
      failure: "Не удалось загрузить профиль",
    },
  );
}
