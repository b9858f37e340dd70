import type { OutboxWrite, WriteAuthority, WriteBody } from "../../../contracts/outbox";
import { asText } from "../../../lib/parse";
import { ownPrincipal, reminderPath } from "./domain-rules";
import { actingPrincipal, actingProfile, actingRef, type Profile } from "./fence";
import { reminderLease } from "./identity-record";
import { familyOfRow } from "./kinds";
import { loadHooks } from "./owners";
import { actingHiringId, canWriteReminders, ownScope, reminderScope } from "./rights";
import { host, OFFLINE } from "./state";

/** Whether the writer may put this write into the outbox at all. Each refusal is a text for the person. */

export const NOT_QUEUEABLE = "Это действие нельзя безопасно сохранить офлайн";

const GRANTED: WriteAuthority = { valid: () => true };

function demand(isMet: boolean, refusal: string): void {
  if (!isMet) throw new Error(refusal);
}

/** A check names its photographer and city, and never takes them from anywhere else. */
export function isCheckOf(profile: Profile, envelope: WriteBody): boolean {
  return (
    profile?.role === "employee" &&
    !profile.read_only &&
    !profile.read_only_admin &&
    Boolean(profile.city) &&
    envelope.expected_city === profile.city &&
    envelope.expected_employee_id === asText(profile.employee_id) &&
    envelope.expected_actor === actingRef(profile) &&
    Number(envelope.expected_uid ?? 0) === Number(profile.id ?? profile.uid ?? 0)
  );
}

export function isOwnWriteOfAccount(write: OutboxWrite): boolean {
  return write.meta.personalScope === ownScope() && ownPrincipal(write) === actingPrincipal();
}

async function ownersAuthority(write: OutboxWrite): Promise<WriteAuthority> {
  const hooks = await loadHooks(write.meta.kind);
  if (!hooks.authorityFor) throw new Error(NOT_QUEUEABLE);
  return hooks.authorityFor(write);
}

function demandLiveLogin({ path, body }: OutboxWrite): void {
  const { profile, bootHalted } = host().getState();
  demand(
    path !== "/api/my/check" || isCheckOf(profile, body),
    "Исходный сотрудник и город чека не подтверждены. Сумма и ключ сохранены для ручной сверки",
  );
  demand(
    Boolean(profile?.role) && !bootHalted && !OFFLINE.hiringOfflineIdentity,
    "Для этого действия требуется подтверждённый вход",
  );
}

export async function authorityFor(write: OutboxWrite): Promise<WriteAuthority> {
  const { path, body, meta } = write;
  const family = familyOfRow(write);
  const reminder = reminderPath(path);
  if (asText(body.offlineOperation).startsWith("hiring.")) {
    const method = body.action === "convert" ? "POST" : "PATCH";
    demand(
      meta.kind === "hiring-command" && meta.method === method && body.expectedActorId === actingHiringId(),
      "Полномочия команды не подтверждены",
    );
    return ownersAuthority(write);
  }
  if (family === "resource") return ownersAuthority(write);
  if (family === "own") {
    const profile = actingProfile();
    const isSameEmployee = body.expectedEmployeeId === asText(profile?.employee_id) && body.city === profile?.city;
    demand(isSameEmployee && isOwnWriteOfAccount(write), "Исходный аккаунт не подтверждён");
    return ownersAuthority(write);
  }
  if (reminder) {
    demand(
      meta.kind === `reminder-${reminder.operation}` && canWriteReminders() && meta.personalScope === reminderScope(),
      "Личный владелец не подтверждён",
    );
    demand(body.expectedActorId === (await reminderLease()).personalActorRef, "Личный владелец изменился");
  }
  if (family === "plain") demandLiveLogin(write);
  return GRANTED;
}
