// What is set about the candidates' SMS, and every message that was ever asked for.
import type { SmsState } from "../../contracts/hiring";
import type { SmsCitySettings, SmsKind, SmsTemplates } from "../../contracts/hiring-sms";
import { cityRecords, newId, worldRecords } from "../ground/records";
import type { City, World } from "../ground/world";
import { seedCitySms, seedNetwork, seedProvider } from "./seed";

export interface SmsNetwork extends SmsTemplates {
  enabled: boolean;
  notifyOwner: boolean;
  naming: string;
  lowBalanceRub: number;
  /** How many tokens were entered. The simulated provider asks for none, so none is kept. */
  tokenRevision: number;
}

export interface Provider {
  /** Who the API last answered, and whose test was last delivered: see `senderOf`. */
  answered: string;
  tested: string;
  balance: number;
}

export interface Message {
  id: string;
  city: City;
  kind: SmsKind;
  /** Empty for a test, as is the meeting. */
  interviewId: string;
  /** The date and time that the text names: a moved meeting gets its messages anew. */
  meeting: string;
  candidate: string;
  phone: string;
  text: string;
  sender: string;
  queuedAt: number;
  state: SmsState;
  error: string;
}

export const networkOf = worldRecords("hiring-sms.network", seedNetwork);
export const citySmsOf = cityRecords("hiring-sms.citySms", seedCitySms);

/** A new name or token has to be checked and tested again. Empty while either is missing. */
export function senderOf(world: World): string {
  const { naming, tokenRevision } = networkOf(world);
  return naming && tokenRevision ? `${tokenRevision} ${naming}` : "";
}

export const providerOf = worldRecords("hiring-sms.provider", seedProvider);

/** Oldest first. */
export const messagesOf = worldRecords("hiring-sms.messages", (): Message[] => []);

export function isConfigured({ managerName, managerPhone }: SmsCitySettings): boolean {
  return managerName !== "" && managerPhone !== "";
}

export function isAutomatic(world: World): boolean {
  return networkOf(world).enabled && senderOf(world) !== "" && providerOf(world).tested === senderOf(world);
}

export function isAutomaticIn(city: City): boolean {
  return !city.isArchived && isAutomatic(city.world) && citySmsOf(city).enabled && isConfigured(citySmsOf(city));
}

export function isWaiting({ state }: Message): boolean {
  return state === "queued" || state === "sending";
}

export function queueMessage(fields: Omit<Message, "id" | "sender" | "queuedAt" | "state" | "error">): Message {
  const { world } = fields.city;
  const queued = { id: newId(world), sender: senderOf(world), queuedAt: world.now(), error: "" };
  const message: Message = { ...fields, ...queued, state: "queued" };
  messagesOf(world).push(message);
  return message;
}
