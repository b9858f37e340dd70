import type { SecurityOffline } from "../../contracts/offline-operations";
import type { WriteBody } from "../../contracts/outbox";
import { globals } from "../globals";
import { asText } from "../parse";

export const SECRET_FIELDS = ["password", "passwordRepeat", "currentPassword", "reauthPassword", "password_repeat"];

export function mayCarrySecrets({ offlineOperation }: WriteBody): boolean {
  return asText(offlineOperation).startsWith("security.") || offlineOperation === "employee.password";
}

export function isSensitive(body: WriteBody): boolean {
  return mayCarrySecrets(body) && SECRET_FIELDS.some((field) => Object.hasOwn(body, field));
}

/** Fails without the module: a password is then neither stored in plain nor left out of its command. */
export async function loadSecurityOffline(): Promise<SecurityOffline> {
  const security = await globals.securityOffline();
  if (!security) throw new Error("Нет сети — проверь подключение и повтори");
  return security;
}
