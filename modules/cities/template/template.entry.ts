// The one pattern by which every city's chats are made, over any screen.
import type { CityProvisionTemplate, CityTemplateSaved } from "../../../contracts/cities";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import type { Part } from "../../../lib/screen/shared-fields";
import { mayManageTeams } from "../rights";
import { createTeamEditor } from "../team/editor";
import type { TeamMember } from "../team/member";
import { teamPart } from "../team/part";
import { namedMembers, readTemplate } from "../team/people";
import { type Bot, botsHtml, readBots, readTemplateParts, templatePartsHtml } from "./view";
import "../../../lib/screen/look/editor.css";
import "./template.css";

declare global {
  interface Globals {
    openCityTemplate(): Promise<void>;
  }
}

/**
 * What one filling of the dialog needs. The members are made from this same template, so the two
 * must be read and replaced together.
 */
interface Opening {
  template: CityProvisionTemplate;
  members: readonly TeamMember[];
}

/**
 * Looked up by the mode in the reply to a save. With reconcile and three cities queued the toast
 * reads "Полная сверка. В очереди городов: 3".
 */
const ACTIONS = { reconcile: "Полная сверка", members: "Сверка команды", "": "Настройки обновлены" };

export default defineEntry({
  offers: ["openCityTemplate"],
  mount(host) {
    const elements = findElements({
      cityTemplateDialog: "dialog",
      cityTemplateTeam: "element",
      cityTemplateParts: "element",
      cityTemplateRevision: "element",
    });
    const { cityTemplateParts: parts, cityTemplateTeam } = elements;
    const save = createCommand(host, { failure: "Не удалось сохранить шаблон" });
    const team = createTeamEditor(host, cityTemplateTeam, { kind: "template" });
    // The team's payload as text, taken when the dialog was last filled. The guard compares the
    // present team with it.
    let clean = "";
    // Grows for as long as the entry is mounted and is not set back at an opening, so a key once
    // given to a bot's row is not given to another.
    let newBots = 0;
    let newestOpening = 0;

    type Bots = CityProvisionTemplate["bots"];
    const keyed = (list: Bots) => list.map((bot): Bot => ({ ...bot, key: ++newBots }));
    // The container is looked up at each call because filling the dialog builds the parts anew,
    // and an element kept from before would be out of the page.
    const showBots = (list: readonly Bot[]) => patch(parts.querySelector("[data-template-bots]"), botsHtml(list));
    const bots: Part = {
      place: parts.parentElement ?? parts,
      label: "Боты и права",
      // Goes through readTemplateParts, which leaves out the row keys. The same bots under other
      // keys therefore give the same text.
      text: () => JSON.stringify(readTemplateParts(parts).bots),
      // The text has no keys, so each bot gets a new one before it is drawn.
      put: (text) => showBots(keyed(JSON.parse(text) as Bots)),
      say: (text) => typed((JSON.parse(text) as Bots).map(({ username }) => username).join(", ")),
    };

    const dialog = createFormDialog<Opening, { template: CityProvisionTemplate }>(host, elements.cityTemplateDialog, {
      fill({ template, members }) {
        paintText(
          elements.cityTemplateRevision,
          `Версия шаблона ${template.revision}. CRM применит только изменённую часть шаблона.`,
        );
        // The team is set first and its payload read back after, so the comparison starts from the
        // editor's own form of the data and not from the raw members.
        team.set(members);
        clean = JSON.stringify(team.payload());
        // Anew, so that nothing typed at the last opening stays.
        patch(parts, html``);
        // The empty patch before this one has removed the old fields, so these are created with
        // the template's values.
        patch(parts, templatePartsHtml(template, keyed(template.bots)));
      },
      parts: { team: teamPart(cityTemplateTeam, team), bots },
      present: async () => ({ subject: await readOpening() }),
      read(fields, { template: { revision } }) {
        // The team editor knows its own rules, such as an unconfirmed VK profile. Its message is
        // handed to the form, which shows it as a refusal.
        const problem = team.problem();
        if (problem) fields.refuse(problem);
        // The revision is that of the template the form was filled from, not one read at the
        // moment of saving. Members come from the editor, the rest from the fields.
        return { template: { revision, members: team.payload(), ...readTemplateParts(parts) } };
      },
      send: (body) => save.send({ path: "/api/city-provision/template", body }),
      // Covers the team alone. A change that is undone gives the same text again and no longer
      // counts.
      guard: () => JSON.stringify(team.payload()) !== clean,
      success: false,
      done(outcome) {
        // The toast and the refresh need the server's reply, so other outcomes stop here.
        if (outcome.kind !== "accepted") return;
        const { mode, queued } = outcome.reply as unknown as CityTemplateSaved;
        host.toast(`${ACTIONS[mode]}. В очереди городов: ${queued}`, "success");
        void globals.refreshAdminCities();
      },
    });

    async function readOpening(): Promise<Opening> {
      const template = await readTemplate(host);
      // Has to wait for the template, because the members' names are looked up from it.
      return { template, members: await namedMembers(host, template) };
    }

    bindActions(host, parts, {
      click: {
        "template-add-bot"() {
          const bot = { username: "", tgId: "", adminRole: "member", workRole: "member", enabled: true } as const;
          // Reads the rows from the page before drawing, so what was typed but not saved stays.
          // Existing bots keep their keys and just the blank one gets a new key.
          showBots([...readBots(parts), ...keyed([bot])]);
          parts.querySelector<HTMLElement>("[data-template-bot]:last-child input")?.focus();
        },
        "remove-template-bot"(key) {
          // The key arrives as text from the button's attribute while a bot holds a number, hence
          // the conversion.
          showBots(readBots(parts).filter((bot) => String(bot.key) !== key));
        },
      },
    });

    return {
      async openCityTemplate(): Promise<void> {
        if (!mayManageTeams(host)) return;
        // Taken before the first wait, together with the view. If two calls overlap they hold 1
        // and 2; when the first one's reading ends, 1 no longer equals newestOpening and its
        // result is dropped. Leaving the screen drops it too.
        const opening = ++newestOpening;
        const isSameView = host.capture();
        const isWanted = () => opening === newestOpening && isSameView();
        try {
          const read = await readOpening();
          if (isWanted()) dialog.open(read);
        } catch (error) {
          // An opening that nobody waits for any more fails silently, so no message about it
          // appears over another screen.
          if (isWanted()) host.toast(errorMessage(error, "Не удалось загрузить шаблон"), "error");
        }
      },
    };
  },
});
