// The one pattern of every city's chats.
import type { CityProvisionTemplate, CityTemplateSaved, CityTemplateTopic } from "../../contracts/cities";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { asRecord, asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { conflict } from "../ground/conflict";
import { readChoice, readRecords, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { worldRecords } from "../ground/records";
import { citiesInUse, noCity, type Right } from "../ground/rights";
import { read, write } from "../ground/route";
import type { World } from "../ground/world";
import { managesRates, seesRates } from "../rates/rights";
import { reconcileTeam } from "./provisioning";
import { peopleOf, protectedMember, readTeam } from "./team";

/** `{city}` stands for the city's name. */
const WORK_CHAT = ["Рабочий чат", "{city}"].join(" ");
const ROLES = ["none", "member", "moderator", "full_admin"] as const;
/** Who shapes the network's cities also sets its rates. */
export const managesCities: Right = managesRates;

function topic(role: string, title: string, ...aliases: string[]): CityTemplateTopic {
  return { role, title, aliases };
}

/**
 * The template sits inside a holder object, so that a save can replace it whole while templateOf
 * keeps handing out the same holder.
 */
export const templateOf = worldRecords("cities.template", (world): { template: CityProvisionTemplate } => {
  return {
    template: {
      revision: 1,
      alertMinutes: 30,
      members: [protectedMember(world)],
      bots: [
        { username: "TarkelBot", tgId: "700100200", adminRole: "full_admin", workRole: "moderator", enabled: true },
      ],
      chats: {
        admin: {
          title: "{city}",
          generalTitle: "Общее",
          topics: [topic("summaries", "Сводки", "Отчёты"), topic("finance", "Финансы")],
        },
        work: {
          title: WORK_CHAT,
          hideGeneral: true,
          topics: [topic("checks", "Чеки"), topic("shifts", "Смены", "График"), topic("talk", "Болталка")],
        },
      },
    },
  };
});

const trail = auditTrail<World>({
  entity: "city_template",
  right: managesCities,
  // The id "network" must match the one given to lastChange below, which looks up the last change
  // for the conflict answer.
  describe: (world) => ({
    id: "network",
    city: null,
    fields: { ...templateOf(world).template },
    target: { route: "settings", recordLabel: "Шаблон города" },
  }),
});

function readTopics(value: unknown): CityTemplateTopic[] {
  return readRecords(value, "Темы", 50).map(({ role, title, aliases, iconEmojiId }) => {
    // A blank icon leaves the key out altogether, so a topic sent with an empty icon has the same
    // shape as one that never had any.
    const icon = asText(iconEmojiId).trim();
    return {
      role: readText(role, "Тема", 40),
      title: readText(title, "Название темы", 128).trim(),
      aliases: (Array.isArray(aliases) ? aliases : []).map((alias) => readText(alias, "Псевдоним темы", 128)),
      ...(icon && { iconEmojiId: icon }),
    };
  });
}

/**
 * Turns the sent body into a full template, filling blanks with defaults. The revision comes from
 * the caller and not from the body, so that the later comparison with the held template sees
 * differences in content only.
 */
function readTemplate(sent: Body, revision: number): CityProvisionTemplate {
  const chats = asRecord(sent.chats);
  const [admin, work] = [asRecord(chats.admin), asRecord(chats.work)];
  const bots = readRecords(sent.bots, "Боты", 20).map((bot) => ({
    username: readText(bot.username, "Бот", 64).replace(/^@+/, "").trim(),
    tgId: readText(bot.tgId, "Telegram ID бота", 20).trim(),
    adminRole: readChoice(bot.adminRole || "member", "Админ-чат", ROLES),
    workRole: readChoice(bot.workRole || "member", "Рабочий чат", ROLES),
    enabled: bot.enabled !== false,
  }));
  // Checked after the leading @ and outer spaces are gone, so a bot named just "@" counts as
  // nameless.
  const nameless = bots.find(({ username, tgId }) => !username || !/^\d+$/.test(tgId));
  if (nameless) throw new Refusal(422, "У каждого бота нужны имя и числовой Telegram ID");
  return {
    revision,
    alertMinutes: readWhole(sent.alertMinutes ?? 30, "Алерт", 10, 240),
    members: readTeam(sent.members),
    bots,
    chats: {
      admin: {
        title: readText(admin.title, "Название чата", 128).trim() || "{city}",
        generalTitle: readText(admin.generalTitle, "Главная тема", 128).trim() || "Общее",
        topics: readTopics(admin.topics),
      },
      work: {
        title: readText(work.title, "Название чата", 128).trim() || WORK_CHAT,
        hideGeneral: work.hideGeneral !== false,
        topics: readTopics(work.topics),
      },
    },
  };
}

/**
 * The protected member is put first, and a sent row with the same Telegram ID is dropped, so a
 * save can neither remove this member nor change their roles.
 */
function withPrincipal(world: World, template: CityProvisionTemplate): CityProvisionTemplate {
  const principal = protectedMember(world);
  return { ...template, members: [principal, ...template.members.filter(({ tgId }) => tgId !== principal.tgId)] };
}

export const templateRoutes = [
  read("GET /api/city-provision/template", {
    who: seesRates,
    find: noCity,
    reply(call) {
      const { template } = templateOf(call.world);
      const people = peopleOf(call);
      // The stored member is spread over the person found, so saved values win where both have a
      // field, such as username. A member who is no longer among the people is returned with the
      // stored fields alone.
      const members = template.members.map((member) => ({
        ...people.find(({ tgId }) => tgId === member.tgId),
        ...member,
      }));
      return { ok: true, template: { ...template, members } };
    },
  }),
  write("POST /api/city-provision/template", {
    who: managesCities,
    find: noCity,
    apply(call): CityTemplateSaved {
      const { world, input } = call;
      const held = templateOf(world);
      const sent = asRecord(input.template);
      const { revision } = held.template;
      const wanted = withPrincipal(world, readTemplate(sent, revision));
      // This comes before the revision check, so sending the held content again succeeds even with
      // an old revision: nothing is written, the revision stays and no city is queued.
      if (isCanonicallyEqual(wanted, held.template)) return { ok: true, template: held.template, mode: "", queued: 0 };
      // A missing or unreadable revision becomes NaN, which equals nothing, and so ends in a
      // conflict as well.
      if (Number(sent.revision) !== revision) {
        const message = "Шаблон уже изменил другой руководитель. Проверь его и сохрани снова";
        throw conflict(message, { current: held.template, ...trail.lastChange(call, "network") });
      }
      // Each test puts one held part back into the wanted template and asks whether anything else
      // differs. Both must run before the template is replaced below. They cannot both be true,
      // since that would mean nothing had changed, and that case has already returned.
      const isTeamAlone = isCanonicallyEqual({ ...wanted, members: held.template.members }, held.template);
      const alertOnly = isCanonicallyEqual({ ...wanted, alertMinutes: held.template.alertMinutes }, held.template);
      trail.changed(call, world, { action: "city_template.update" }, () => {
        // The revision goes up by one with each real change, for instance from 1 to 2, so a save
        // still based on 1 is then refused unless its content is already the held one.
        held.template = { ...wanted, revision: revision + 1 };
      });
      // The filter is run for its effect too: reconcileTeam is called for each city in use, and
      // queued counts those for which it returned a truthy value. A change of the alert time alone
      // skips this, leaving 0.
      const queued = alertOnly ? 0 : citiesInUse(world).filter(reconcileTeam).length;
      return {
        ok: true,
        template: held.template,
        mode: alertOnly ? "" : isTeamAlone ? "members" : "reconcile",
        queued,
      };
    },
  }),
];
