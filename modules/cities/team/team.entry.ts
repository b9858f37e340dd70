// The team of one city, over any screen.
import type { CityPerson, CityTeamItem } from "../../../contracts/cities";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { asRecord, asRecords, errorMessage } from "../../../lib/parse";
import { createCommand } from "../../../lib/screen/command";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { mayManageTeams } from "../rights";
import { createTeamEditor } from "./editor";
import { memberOf, type TeamMember } from "./member";
import { teamPart } from "./part";
import { askCities, readTemplate } from "./people";
import "../../../lib/screen/look/editor.css";

declare global {
  interface Globals {
    /** Without its id, the city is found by its code. */
    openCityTeam(city: string, cityId: string, cityTitle: string): Promise<void>;
  }
  interface WindowEventMap {
    "tarkel:city-team-saved": CustomEvent<{ city: string }>;
  }
}

interface Team {
  members: readonly TeamMember[];
  /** As it was read: who saves over a colleague's change is shown it first. */
  before: unknown;
}

/**
 * Each opening is its own object, and load compares by identity: opening the same city twice gives
 * two different openings.
 */
interface Opening {
  id: string;
  code: string;
  /** Nothing before it has come. */
  team?: Team;
}

export default defineEntry({
  offers: ["openCityTeam"],
  mount(host) {
    const elements = findElements({
      cityTeamDialog: "dialog",
      cityTeamTitle: "element",
      cityTeamEditor: "element",
      cityTeamSave: "button",
    });
    const editor = createTeamEditor(host, elements.cityTeamEditor, {
      kind: "passport",
      // `dialog` is declared further down, which works because this runs on a press, after mount
      // has finished.
      retry: () => dialog.subject && load(dialog.subject),
    });
    const save = createCommand(host, { failure: "Не удалось сохранить команду" });
    // The payload as last filled in. Permanent members are not part of it, so it holds the city's
    // own people alone.
    let clean = "";
    const contents = () => JSON.stringify(editor.payload());

    const dialog = createFormDialog<Opening, { city: Opening; items: CityTeamItem[] }>(host, elements.cityTeamDialog, {
      fill({ team }) {
        // The dialog opens before the team is read; the refill in load comes through here again
        // with it.
        if (!team) return;
        editor.set(team.members);
        // Taken from the editor after set, which sorts and drops doubles. Compared with the raw
        // list, an untouched team could look edited.
        clean = contents();
      },
      parts: { team: teamPart(elements.cityTeamEditor, editor) },
      // Reads the team and its `before` anew, so that both belong to the same state of the server.
      async present(_failure, opening) {
        return { subject: { ...opening, team: await readTeam(opening) } };
      },
      read(fields, city) {
        const problem = editor.problem();
        return problem ? fields.refuse(problem) : { city, items: editor.payload() };
      },
      async send({ city: { id, team }, items }) {
        // Without a team there is no `before` to send along, so nothing goes out.
        if (!team) return undefined;
        // Access changes are not left for later: offline, this throws before the command is
        // reached.
        if (!navigator.onLine) throw new Error("Изменение доступа доступно только при подключении");
        return save.send({ path: `/api/cities/${encodeURIComponent(id)}/team`, body: { items, before: team.before } });
      },
      guard: () => contents() !== clean,
      onSending: (isSending) => paintText(elements.cityTeamSave, isSending ? "Сохраняем" : "Сохранить команду"),
      success: "Команда сохранена, сверка каналов поставлена в очередь",
      done(_outcome, { values: { city } }) {
        // Listeners get the code, not the id, in the lower-case form that openCityTeam made of it.
        dispatchEvent(new CustomEvent("tarkel:city-team-saved", { detail: { city: city.code } }));
        void globals.refreshAdminCities();
      },
    });

    async function readTeam({ id }: Opening): Promise<Team> {
      // Both reads run side by side, and either failure rejects the whole, so a team without its
      // template part is never shown.
      const [template, reply] = await Promise.all([
        readTemplate(host),
        askCities(host, `/api/cities/${encodeURIComponent(id)}/team`, "Не удалось загрузить команду"),
      ]);
      const items = reply.items as (CityTeamItem & Partial<CityPerson>)[];
      // Template people come first because inTeamOrder keeps the first of two records: somebody in
      // both lists appears once, as the locked permanent member. `before` leaves out the
      // template's rows, just as the payload does.
      return {
        members: [
          ...template.members.map((member) => ({ ...memberOf(member, true), locked: true })),
          ...items.map((item) => memberOf(item, false)),
        ],
        before: asRecords(asRecord(reply._offlineCurrent).team).filter(({ source }) => source !== "template"),
      };
    }

    async function load(opening: Opening): Promise<void> {
      // False once the dialog has moved on to another subject; a late answer or error then touches
      // neither the editor nor the button.
      const stands = () => dialog.subject === opening;
      editor.begin();
      try {
        const team = await readTeam(opening);
        if (!stands()) return;
        dialog.refill({ ...opening, team });
        // Saving opens up only with the team in place; after a failed read the button stays
        // disabled until a retry succeeds.
        elements.cityTeamSave.disabled = false;
        editor.focus();
      } catch (error) {
        if (stands()) editor.fail(errorMessage(error, "Не удалось загрузить команду"));
      }
    }

    async function idOf(code: string): Promise<string> {
      const { cities } = await askCities(host, "/api/cities?all=1", "Не удалось загрузить города");
      // An exact comparison, so the caller has to bring the code trimmed and in lower case.
      const city = (cities as { id: string; code: string }[]).find((each) => each.code === code);
      if (!city) throw new Error("Город не найден");
      return city.id;
    }

    return {
      async openCityTeam(city, cityId, cityTitle): Promise<void> {
        // Asked before anything is read, so somebody without the right causes no request at all.
        if (!mayManageTeams(host)) return;
        const code = city.trim().toLowerCase();
        try {
          if (!code) throw new Error("Город не указан");
          // The list of cities is read only when no id was given; the code is needed either way,
          // for the event and as a spare title.
          const opening: Opening = { id: cityId || (await idOf(code)), code };
          // When the dialog does not open, its button and title are left as they are.
          if (!dialog.open(opening)) return;
          elements.cityTeamSave.disabled = true;
          paintText(elements.cityTeamTitle, `Команда · ${cityTitle || code}`);
          // load shows its own failures inside the editor; the catch below is for what goes wrong
          // earlier, such as an unknown code.
          await load(opening);
        } catch (error) {
          host.toast(errorMessage(error, "Не удалось загрузить команду"), "error");
        }
      },
    };
  },
});
