/*
 * Serves the settings of notifications: a person's own channels and extras, the defaults of each
 * role, and the wording of templates. Personal endpoints need only a signed-in caller, while role
 * defaults and templates belong to the owner and are changed through the audit trail. A save is
 * first read in full against what is stored now, then written, and the reply is built from the
 * stored state afresh.
 */
import type {
  NotificationChannels,
  NotificationExtras,
  NotificationExtrasReply,
  NotificationPrefsReply,
  NotificationRolesReply,
  NotificationTemplatesReply,
} from "../../contracts/notifications";
import { ROLE_LABELS } from "../../lib/domain/account-roles";
import { asNumber, asRecord, asText, isRecord } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { systemAuthor } from "../ground/due-work";
import { readChoice, readRecords, readText, readTime } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { notify } from "../ground/notifications";
import { isOwner, isSignedIn, noCity, roleOf } from "../ground/rights";
import { read, write } from "../ground/route";
import type { World } from "../ground/world";
import { channelRows, choose, chooseExtras, extrasOf } from "./choices";
import { isUrgent } from "./kinds";
import { changeTemplate, samplesFor, templateNamed, templatesReply, textOfTemplate } from "./templates";

/**
 * Both the values accepted for a role and the order in which the reply lists them.
 */
const ROLES = ["owner", "regional", "admin", "manager", "recruiter", "observer"] as const;

/** What one person sets for everybody. Their own choices are nobody else's business. */
const trail = auditTrail<{ id: string; label: string; fields: () => Body }>({
  entity: "notification_settings",
  right: isOwner,
  // The fields come as a function, so each description reads the state of that moment. A ready
  // object would show the same values before and after a change.
  describe: ({ id, label, fields }) => ({
    id,
    city: null,
    fields: fields(),
    target: { route: "settings", recordLabel: label },
  }),
});

/** Everything is sent whole. What another device has set meanwhile stays, where the sender names what they have changed. */
function isChosen({ input }: Call, name: string): boolean {
  // Names have the form group.field, such as "app_update.push". With changed set to
  // ["app_update.push"], the inApp value sent beside it is ignored and the stored one stays.
  // Without an array in changed, every field counts as chosen.
  return !Array.isArray(input.changed) || input.changed.includes(name);
}

/**
 * Turns one sent row into a full row for saving. The known rows must belong to the same account or
 * role that is about to be saved, since they fill in whatever the sender did not choose.
 */
function readChannels(call: Call, { kind, inApp, push }: Body, known: readonly NotificationChannels[]) {
  const stored = known.find((one) => one.kind === kind);
  if (!stored) throw new Refusal(422, "Такого вида уведомлений нет. Обнови страницу");
  // Anything but a boolean falls back to the stored value, so a missing channel is never read as
  // switched off.
  const flag = (channel: "inApp" | "push", value: unknown) =>
    typeof value === "boolean" && isChosen(call, `${stored.kind}.${channel}`) ? value : stored[channel];
  return { kind: stored.kind, inApp: flag("inApp", inApp), push: flag("push", push) };
}

function prefsReply({ world, account }: Call): NotificationPrefsReply {
  const roleLabel = ROLE_LABELS[roleOf(account)];
  return { ok: true, items: channelRows(world, account), extras: extrasOf(world, account), roleLabel };
}

function rolesReply(world: World): NotificationRolesReply {
  return {
    ok: true,
    roles: ROLES.map((role) => ({ role, label: ROLE_LABELS[role], items: channelRows(world, role) })),
  };
}

/**
 * Lays the chosen fields over the stored extras, then normalizes the result, so untouched fields
 * pass through the same checks as sent ones.
 */
function readExtras(call: Call): NotificationExtras {
  const sent = asRecord(call.input.extras);
  // The three names are bound by position: extrasOf has to yield quiet hours, daily digest and the
  // below-plan alert in this order. Another order would mix the groups up without a type error,
  // because of the cast.
  const [quiet, digest, alert] = Object.entries(extrasOf(call.world, call.account)).map(([group, kept]) => {
    const chosen = Object.entries(asRecord(sent[group])).filter(([field]) => isChosen(call, `${group}.${field}`));
    return { ...kept, ...Object.fromEntries(chosen) };
  }) as [Body, Body, Body];
  // A sent null replaces the stored number and means no threshold; a field left out keeps the
  // stored one. Numbers are rounded first and then held within 1 to 100: 72.6 becomes 73, 0.4
  // becomes 1 and 150 becomes 100.
  const threshold = alert.threshold ?? null;
  return {
    quietHours: { enabled: quiet.enabled === true, from: readTime(quiet.from), to: readTime(quiet.to) },
    dailyDigest: { enabled: digest.enabled === true, time: readTime(digest.time) },
    belowPlanAlert: {
      enabled: alert.enabled === true,
      threshold: threshold === null ? null : Math.min(100, Math.max(1, Math.round(asNumber(threshold, 1)))),
    },
  };
}

/**
 * Passes on the kind together with the template, because the test endpoint needs both.
 */
function namedTemplate({ input }: Call) {
  const found = templateNamed(asText(input.key));
  if (!found) throw new Refusal(404, "Такого текста нет. Обнови страницу");
  return { ...found, city: null };
}

export const settingsRoutes = [
  read("GET /api/notifications/prefs", { who: isSignedIn, find: noCity, reply: prefsReply }),
  write("POST /api/notifications/prefs", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    ignoresKey: true,
    apply(call) {
      const { world, account, input } = call;
      // One unknown kind refuses the whole request: every row is read before choose is called.
      const known = channelRows(world, account);
      choose(
        world,
        account,
        readRecords(input.prefs, "Уведомления").map((one) => readChannels(call, one, known)),
      );
      return prefsReply(call);
    },
  }),
  write("POST /api/notifications/extras", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    ignoresKey: true,
    apply(call): NotificationExtrasReply {
      const { world, account } = call;
      chooseExtras(world, account, readExtras(call));
      return { ok: true, extras: extrasOf(world, account) };
    },
  }),
  read("GET /api/notifications/role-defaults", {
    who: isOwner,
    find: noCity,
    reply: ({ world }) => rolesReply(world),
  }),
  write("POST /api/notifications/role-defaults", {
    who: isOwner,
    find: noCity,
    ignoresKey: true,
    // The rows are parsed ahead of the audited change, so a refusal leaves neither a changed
    // default nor an audit entry.
    apply(call) {
      const { world, input } = call;
      const role = readChoice(input.role, "Роль", ROLES);
      const known = channelRows(world, role);
      const chosen = readRecords(input.prefs, "Уведомления").map((one) => readChannels(call, one, known));
      // Queries the rows anew on each call instead of using known, which was taken before the
      // change. The audit fields thus hold the labels of the channels switched on at that time.
      const chosenFor = (channel: "inApp" | "push") =>
        channelRows(world, role)
          .filter((row) => row[channel])
          .map(({ label }) => label);
      const fields = () => ({ inApp: chosenFor("inApp"), push: chosenFor("push") });
      trail.changed(
        call,
        { id: role, label: ROLE_LABELS[role], fields },
        { action: "notification_settings.role" },
        () => choose(world, role, chosen),
      );
      return rolesReply(world);
    },
  }),
  read("GET /api/notifications/templates", {
    who: isOwner,
    find: noCity,
    reply: ({ world }): NotificationTemplatesReply => templatesReply(world),
  }),
  write("POST /api/notifications/templates", {
    who: isOwner,
    find: namedTemplate,
    ignoresKey: true,
    apply(call, { template }): NotificationTemplatesReply {
      const { world, input } = call;
      // A title stays on one line: a line break and the spaces around it become a single space.
      const title = readText(input.title, "Заголовок", 200)
        .replace(/\s*\n\s*/g, " ")
        .trim();
      // Line ends are unified so that the comparison below does not see a difference in them.
      // Leading spaces of the body stay, trailing ones go.
      const body = readText(input.body, "Текст", 1000).replace(/\r\n?/g, "\n").trimEnd();
      // Two empty texts pass, since they bring back the factory's wording; a title without a body
      // passes too.
      if (!title && body) throw new Refusal(422, "Впиши заголовок");
      const fields = () => ({ ...textOfTemplate(world, template) });
      // If the sender started from A while B is stored by now, saving C is refused with 409, but
      // saving B goes through. Without a before record nothing is compared.
      const [present, before] = [fields(), isRecord(input.before) ? input.before : undefined];
      const isText = (text: Body) => text.title === present.title && text.body === present.body;
      // What has arrived already is no colleague's.
      if (before && !isText(before) && !isText({ title, body }))
        throw new Refusal(409, "Этот текст за это время изменили. Сверь его со своим и сохрани ещё раз");
      trail.changed(
        call,
        { id: template.key, label: template.label, fields },
        { action: "notification_settings.text" },
        () => changeTemplate(world, template, { title, body }),
      );
      return templatesReply(world);
    },
  }),
  write("POST /api/notifications/templates/test", {
    who: isOwner,
    find: namedTemplate,
    // Sends the stored wording with sample values to the caller alone. Texts in the request are
    // not read, so an edit has to be saved before it can be tried. The template key is given
    // explicitly because the kind may be replaced, and textOf looks at the template first.
    apply({ world, account }, { kind, template }) {
      notify(systemAuthor(world), {
        // Nobody has to act on it.
        kind: isUrgent({ kind, template: template.key }) ? "info" : kind,
        template: template.key,
        values: samplesFor(template),
        city: null,
        route: "",
        audience: isSignedIn,
        to: { id: account.id },
        asked: "now",
      });
      return { ok: true };
    },
  }),
];
