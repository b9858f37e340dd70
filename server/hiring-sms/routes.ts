/*
 * Serves the administrators' screen of SMS settings: it shows and saves them, checks the
 * connection and sends a test message. A save reads the network's part and the city's part from
 * one body, settles each against what its sender last saw, and writes to the shared records only
 * when both have passed. The connection check marks the present sender as answered, and the test
 * route queues a message whose later delivery, in the due work, marks that sender as tested.
 * Replies are built anew from the records, with phones masked and the token reduced to a yes or
 * no.
 */
import type { HiringSmsConfig, HiringSmsSettings, SmsCitySettings } from "../../contracts/hiring-sms";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { validatePhone, waPhone } from "../../lib/domain/phone";
import { MAX_SMS_LENGTH, smsTextProblem } from "../../lib/domain/sms-text";
import { asRecord, isRecord } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { demandUnmoved, readChoice, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { cityByCode, isAdministrator, noCity, seesCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, World } from "../ground/world";
import { candidateMessages, NOT_CONNECTED, providerWarning } from "./provider";
import {
  citySmsOf,
  isAutomatic,
  isAutomaticIn,
  isConfigured,
  type Message,
  messagesOf,
  networkOf,
  providerOf,
  queueMessage,
  type SmsNetwork,
  senderOf,
} from "./records";

const LOG_LENGTH = 100;
const target = { route: "settings", recordLabel: "Напоминания кандидатам" };

const networkTrail = auditTrail<World>({
  entity: "hiring_sms_settings",
  right: isAdministrator,
  // The fields are spread into a copy because a save changes the record in place. The token's text
  // cannot get in here, as the record holds just a count of tokens.
  describe: (world) => ({ id: "network", city: null, fields: { ...networkOf(world) }, target }),
});
const cityTrail = auditTrail<City>({
  entity: "hiring_sms_settings",
  right: isAdministrator,
  describe: (city) => ({ id: city.code, city, fields: { ...citySmsOf(city) }, target }),
});
const testTrail = auditTrail<Message>({
  entity: "hiring_sms",
  right: isAdministrator,
  // The trail gets the masked phone but the whole text.
  describe: ({ id, city, phone, text }) => ({ id, city, fields: { phone: masked(phone), text }, target }),
});

/**
 * The first digit and the last four stay: 8 900 123-45-67 becomes +7 ••• •••-45-67.
 */
function masked(phone: string): string {
  const digits = waPhone(phone);
  return `+${digits[0]} ••• •••-${digits.slice(-4, -2)}-${digits.slice(-2)}`;
}

function configOf(world: World): HiringSmsConfig {
  // The count of tokens is taken out here, so that the reply tells whether one was entered and not
  // how many.
  const { tokenRevision, ...settings } = networkOf(world);
  const { answered, tested, balance } = providerOf(world);
  // Both readiness flags compare a remembered sender with this one. A new name or token turns them
  // off without any reset: "1 Tarkel" is not "2 Tarkel".
  const sender = senderOf(world);
  return {
    ...settings,
    tokenConfigured: tokenRevision > 0,
    active: isAutomatic(world),
    providerReady: sender !== "" && tested === sender,
    apiReady: sender !== "" && answered === sender,
    providerWarning: providerWarning(world),
    lastBalance: balance,
  };
}

/**
 * The limit counts messages that the account may see, since the filter goes first. The records run
 * oldest first, so the slice from the end keeps the newest and the reversal puts them on top.
 */
function settingsOf({ world, account }: Call, limit = LOG_LENGTH): HiringSmsSettings {
  return {
    ok: true,
    config: configOf(world),
    cities: visibleCities(world, account).map((city) => ({
      ...citySmsOf(city),
      code: city.code,
      title: city.title,
      configured: isConfigured(citySmsOf(city)),
      active: isAutomaticIn(city),
    })),
    items: messagesOf(world)
      .filter(({ city }) => seesCity(account, city))
      .slice(-limit)
      .reverse()
      .map(({ id, city, candidate, phone, kind, state, error }) => {
        return { id, cityCode: city.code, city: city.title, candidate, phone: masked(phone), kind, state, error };
      }),
  };
}

/**
 * The length is measured before trimming. Emptiness is left to the caller: the network's texts may
 * not be empty, and readNetwork refuses that itself.
 */
function readMessage(value: unknown): string {
  const text = readText(value, "Сообщение", MAX_SMS_LENGTH).trim();
  const problem = smsTextProblem(text);
  if (problem) throw new Refusal(422, problem);
  return text;
}

function readPhone(value: unknown): string {
  const { ok, value: phone, error } = validatePhone(readText(value, "Телефон", 40));
  if (!ok) throw new Refusal(422, error);
  return phone;
}

/**
 * The token's text is dropped and just raises the count: 1 becomes 2, even when the same token is
 * typed again. A blank field leaves the count, and so the sender, as it was. The two switches are
 * on for a literal true alone.
 */
function readNetwork(input: Body, { tokenRevision }: SmsNetwork): SmsNetwork {
  const confirmationTemplate = readMessage(input.confirmationTemplate);
  const reminderTemplate = readMessage(input.reminderTemplate);
  if (!confirmationTemplate || !reminderTemplate) throw new Refusal(422, "Общие тексты не могут быть пустыми");
  return {
    enabled: input.enabled === true,
    notifyOwner: input.notifyOwner === true,
    naming: readText(input.naming, "Имя отправителя МТС", 20).trim(),
    lowBalanceRub: readWhole(input.lowBalanceRub, "Предупредить при балансе ниже", 0, 1_000_000),
    tokenRevision: tokenRevision + (readText(input.token, "API-токен МТС", 4000).trim() ? 1 : 0),
    confirmationTemplate,
    reminderTemplate,
  };
}

/**
 * A missing `enabled` means off, but a missing confirmation or reminder switch means on. The
 * minutes go through a string so that 120 and "120" are read alike.
 */
function readCity(input: Body): SmsCitySettings {
  const minutes = readChoice(String(input.reminderMinutes), "Если встреча раньше 09:00", ["60", "120", "180", "1440"]);
  return {
    enabled: input.enabled === true,
    managerName: readText(input.managerName, "Имя руководителя", 120).trim(),
    managerPhone: readPhone(input.managerPhone),
    confirmationEnabled: input.confirmationEnabled !== false,
    reminderEnabled: input.reminderEnabled !== false,
    reminderMinutes: Number(minutes),
    confirmationTemplate: readMessage(input.confirmationTemplate),
    reminderTemplate: readMessage(input.reminderTemplate),
  };
}

/**
 * One save carries the network's settings and a city's. Whichever its sender has left alone stays as it is by now, and what
 * they have changed must not have moved.
 */
function wantedOf<Part extends object>(
  call: Call,
  sent: Body,
  part: { before: unknown; present: Part; wanted: Part; lastChange: Body },
): Part {
  const { before, present, wanted, lastChange } = part;
  // With no baseline there is nothing to compare, so the sent values win over whatever is stored.
  if (!isRecord(before)) return wanted;
  // Names that are not stored, such as the config's `active` or `lastBalance`, drop out here, and
  // so does a stored name that the baseline lacks, such as `tokenRevision`.
  const names = Object.keys(present).filter((name) => name in before);
  const only = (values: object) => Object.fromEntries(names.map((name) => [name, asRecord(values)[name]]));
  // The token is asked about separately because it is not among the compared names: a save with
  // nothing but a new token would otherwise pass for no change and be lost.
  if (!sent.token && isCanonicallyEqual(only(sent), only(before))) return present;
  demandUnmoved({ before: only(before) }, only(present), only(wanted), { ...settingsOf(call) }, lastChange);
  return wanted;
}

/**
 * The simulated provider answers for any complete sender. This does not make it tested: that takes
 * a delivered message.
 */
function reachProvider(world: World): void {
  if (!senderOf(world)) throw new Refusal(422, NOT_CONNECTED);
  providerOf(world).answered = senderOf(world);
}

export const routes = [
  read("GET /api/hiring/v2/sms-settings", {
    who: isAdministrator,
    find: noCity,
    // The lower bound matters: with 0, slice(-limit) would return the whole log instead of
    // nothing.
    reply: (call) => settingsOf(call, readWhole(call.input.limit ?? LOG_LENGTH, "limit", 1, 500)),
  }),
  write("POST /api/hiring/v2/sms-settings", {
    who: isAdministrator,
    find: ({ world, input }) => ({ city: cityByCode(world, asRecord(input.city).code) }),
    apply(call, { city }) {
      const { world, input } = call;
      // The raw input.before still goes to wantedOf, which tells by it whether a baseline was sent
      // at all.
      const [sentCity, before] = [asRecord(input.city), asRecord(input.before)];
      const network = wantedOf(call, input, {
        before: input.before,
        present: networkOf(world),
        wanted: readNetwork(input, networkOf(world)),
        lastChange: networkTrail.lastChange(call, "network"),
      });
      const own = wantedOf(call, sentCity, {
        before: before.city,
        present: citySmsOf(city),
        wanted: readCity(sentCity),
        lastChange: cityTrail.lastChange(call, city.code),
      });
      // Nothing has been written up to this point, so a refusal over the city's part leaves the
      // network's settings untouched too. A part that was left alone is then assigned to itself.
      const note = { action: "hiring.sms-settings" } as const;
      networkTrail.changed(call, world, note, () => Object.assign(networkOf(world), network));
      cityTrail.changed(call, city, note, () => Object.assign(citySmsOf(city), own));
      return settingsOf(call);
    },
  }),
  write("POST /api/hiring/v2/sms-settings/test", {
    who: isAdministrator,
    find: noCity,
    apply({ world }) {
      reachProvider(world);
      return { ok: true, balance: providerOf(world).balance, config: configOf(world) };
    },
  }),
  write<{ city: City }, { ok: true; duplicate: boolean }>("POST /api/hiring/v2/sms-test", {
    who: isAdministrator,
    find: ({ world, input }) => ({ city: cityByCode(world, input.cityCode) }),
    onRepeat: { duplicate: true },
    // A repeat with the same clientKey is answered from onRepeat and queues no second message.
    apply(call, { city }) {
      const { world, input } = call;
      // A test may be twice as long as a template, and its text does not go through
      // smsTextProblem.
      const [phone, text] = [readPhone(input.phone), readText(input.message, "Сообщение", 2 * MAX_SMS_LENGTH).trim()];
      const candidate = readText(input.candidateName, "Имя", 120);
      if (!phone) throw new Refusal(422, "Укажи номер получателя");
      if (!text) throw new Refusal(422, "Заполни текст сообщения.");
      // This comes before the queueing, so a missing name or token is refused at once instead of
      // leaving a message that would fail later.
      reachProvider(world);
      const message = queueMessage({ city, kind: "test", interviewId: "", meeting: "", candidate, phone, text });
      testTrail.created(call, message, { action: "hiring.sms-test" });
      return { ok: true, duplicate: false };
    },
  }),
];

export const dueWork = [candidateMessages];
