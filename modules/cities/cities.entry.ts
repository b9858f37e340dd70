// The settings' tab «Города».
import type { AdminCitiesReply, AdminCity } from "../../contracts/cities";
import type { Html } from "../../contracts/html";
import { defineEntry } from "../../lib/define-entry";
import { isRendered } from "../../lib/dom/dom";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { restoreValue } from "../../lib/dom/patch-fields";
import { leftBehind } from "../../lib/domain/duties";
import { globals } from "../../lib/globals";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { tellEnding } from "../../lib/screen/ending";
import { followWrite } from "../../lib/screen/follow";
import { isFailed } from "../../lib/screen/outcome";
import { createRead } from "../../lib/screen/read";
import { bindCityEvents, syncShareholders } from "./events";
import { cityRowHtml, isSameLogin } from "./list";
import { createPassport } from "./passport";
import { parseCities } from "./record";
import { createRentSaver } from "./rent";
import { rightsOf } from "./rights";
import { CITY_WAITS, createCityWrites } from "./writes";

declare global {
  interface Globals {
    /** Reads them for those who may see them. The settings' page must be there. */
    loadAdminCities(): Promise<unknown>;
    /** By id or code, over any screen. */
    openCityAutomation(city: string): Promise<void>;
    /** Reads the list again where it is shown. */
    refreshAdminCities(): unknown;
  }
}

/**
 * A tick costs nothing by itself: followConnecting looks at the page and at the statuses first,
 * and reads only when both call for it.
 */
const POLL_MS = 10_000;
/**
 * The statuses that keep the poll reading. A status outside this list, such as "paused" or
 * "error", stops it until something else reads the list.
 */
const RUNNING = ["server_pending", "pending", "provisioning", "waiting_vk", "retry_wait", "archiving"];

export default defineEntry({
  offers: ["loadAdminCities", "openCityAutomation"],
  ifLoaded: ["refreshAdminCities"],
  mount(host) {
    const elements = findElements({
      cityTemplateButton: "button",
      addCityButton: "button",
      cityNotice: "element",
      cityList: "element",
    });
    // Id of the one city whose title is being edited, or empty for none. Since it holds one id,
    // starting on another city closes the field of the first.
    let renaming = "";
    // The row last painted for each city id. paint falls back on it for a row that must not be
    // redrawn.
    const drawn = new Map<string, Html>();
    /** What the inventory's list above this one shows of the cities. */
    let names: string | undefined;
    // Looks at the profile anew on each call, so rights that arrive or change after mounting
    // count. An observer needs both flags: read_only_admin without can_view_all is not enough.
    const sees = () => {
      const { profile } = host.state;
      const observes = profile?.read_only_admin && profile.can_view_all;
      return Boolean(profile?.is_admin || profile?.can_manage_users || observes);
    };

    // The callbacks here reach `rent`, `passport` and `writes`, which are set further down. They
    // may run only after mount has got past those lines; a paint before that would throw.
    const cities = createRead<AdminCitiesReply>(host, {
      url: () => (sees() ? "/api/cities?all=1" : undefined),
      parse: parseCities,
      paint,
      notice: () => elements.cityNotice,
      failure: "Не удалось загрузить города",
      skeletonLines: 3,
    });
    // Takes either key, because rows carry the id while callers from other screens may hold the
    // code. Finds nothing until the first reply is in.
    const cityOf = (key: string) => cities.data?.cities.find(({ id, code }) => id === key || code === key);
    const writes = createCityWrites(host, {
      // A share that was corrected meanwhile would go back to the one before it. The end of the last one reads the list.
      ended: () => cities.refresh({ canContinue: () => !writes.isSavingField() }),
      refused: restoreFields,
      titleOf: (id) => cityOf(id)?.title ?? "",
    });
    const rent = createRentSaver(host, writes, {
      find: cityOf,
      // Puts the saved city into the reply already held, so no read is needed. The others stay as
      // they are, and a city that has left the list meanwhile is not added back.
      saved: (city) =>
        cities.amend((reply) => ({
          ...reply,
          cities: reply.cities.map((known) => (known.id === city.id ? city : known)),
        })),
    });
    const access = createCommand(host, { failure: "Не удалось изменить доступ" });
    // The passport gets the same three functions that the row's buttons run, so both places ask
    // and report alike.
    const passport = createPassport(host, { archive, rename, provision });

    /** A row that holds unsaved rent stays as it was drawn. */
    function paint(reply: AdminCitiesReply | undefined): void {
      host.state.adminCities = reply?.cities as unknown as Record<string, unknown>[];
      const rights = rightsOf(host.state.profile);
      elements.addCityButton.hidden = elements.cityTemplateButton.hidden = !rights.managesTeams;
      const rows = (reply?.cities ?? []).map((city) => {
        // A row with unsaved rent that was never drawn has nothing to hold on to and is drawn from
        // the reply.
        const held = rent.isUnsaved(city.id) ? drawn.get(city.id) : undefined;
        const row = held ?? cityRowHtml(city, rights, renaming === city.id);
        drawn.set(city.id, row);
        return row;
      });
      // "No cities yet" is said only after a reply with an empty list. Without a reply the list is
      // simply blank.
      patch(
        elements.cityList,
        reply && !rows.length ? html`<p class="city-empty">Городов пока нет</p>` : html`${rows}`,
      );
      // Told on every paint, so that an open passport moves on with the list.
      passport.follow(reply?.cities ?? []);
      // A fingerprint of titles and activity, such as "Кедровск true,Лесной false". A changed
      // share or rent leaves it the same and so causes no read of the inventory.
      const present = reply?.cities.map(({ title, is_active }) => `${title} ${is_active}`).join();
      if (names && present && names !== present && rights.managesTeams) void globals.loadInventoryAccessStatus();
      names = present;
    }

    /** By the clock alone: after a read that was lost, or has brought nothing new, no other would follow. */
    function followConnecting(): void {
      // The passport opens over any screen, so it counts as seen even where the list itself is not
      // rendered.
      const isSeen = !document.hidden && (isRendered(elements.cityList) || passport.isOpen());
      const isRunning = cities.data?.cities.some(({ provision: { status } }) => RUNNING.includes(status));
      if (isSeen && isRunning) void cities.refresh();
    }

    // Runs when the server refuses a write: the row's fields go back from what was typed. A row
    // that is no longer in the list needs nothing.
    function restoreFields(id: string): void {
      const row = elements.cityList.querySelector(`.city-row[data-id="${CSS.escape(id)}"]`);
      if (!row) return;
      // Rent has its own saver and the title its own form, so a refused share must not wipe what
      // is being typed there.
      const shares = "input:not([data-city-rent], .city-rent-on, [name=title])";
      for (const field of row.querySelectorAll<HTMLInputElement>(shares)) restoreValue(field);
      syncShareholders(row);
    }

    // The paint comes first because it creates the field that is then focused and selected.
    function rename({ id }: AdminCity): void {
      renaming = id;
      paint(cities.data);
      const field = elements.cityList.querySelector<HTMLInputElement>("[data-city-rename] input");
      field?.focus();
      field?.select();
    }

    function endRenaming(): void {
      renaming = "";
      paint(cities.data);
    }

    /** The server has the title. By now another city's may stand in the field, or the next one of this. */
    function endRenamingOf({ id }: AdminCity, title: string): void {
      const field = elements.cityList.querySelector<HTMLInputElement>("[data-city-rename] input");
      if (renaming === id && field?.value.trim() === title) endRenaming();
    }

    // Only an accepted or confirmed title closes the field. After a failure the typed text stays,
    // so the person can correct it and send it again.
    async function saveTitle(city: AdminCity, title: string): Promise<void> {
      // An empty or unchanged title counts as a cancel and sends nothing.
      if (!title || title === city.title) return endRenaming();
      const outcome = await writes.send(city, { method: "PATCH", body: { title } });
      if (isFailed(outcome)) {
        host.toast(outcome.message, "error");
        return void cities.refresh();
      }
      if (outcome.kind === "accepted") {
        endRenamingOf(city, title);
        await Promise.all([cities.refresh(), globals.refreshCities()]);
      }
      // What is left is a write that waits in the queue. Its ending is told and followed
      // separately, and the form does not wait for either.
      if (outcome.kind !== "queued") return;
      void tellEnding(host, outcome.key, { waits: CITY_WAITS });
      // A refusal leaves the title in its field.
      followWrite(host, outcome.key, async ({ state }) => {
        // A colleague was faster with something else, and it has gone out after them.
        if (state === "removed") await cities.refresh();
        // After a removal the list has just been read again. If the city now bears the typed
        // title, the renaming is done all the same; otherwise the field stays open.
        if (state === "confirmed" || cityOf(city.id)?.title === title) endRenamingOf(city, title);
      });
    }

    async function archive(city: AdminCity): Promise<void> {
      const question = `Безопасно архивировать «${city.title}»? Приём чеков отключится, ссылки будут отозваны, боты отсоединены, история чатов и данные CRM сохранятся. Пока людям не выплачена зарплата, город останется в списке с пометкой «архив». Вернуть город из архива нельзя.`;
      if (!(await host.confirm(question, { danger: true, okLabel: "Архивировать" }))) return;
      if (await writes.change(city, { action: "/archive" })) host.toast("Безопасная архивация запущена", "info");
    }

    // Tells the caller whether the restart was taken, by whether a reply came back.
    async function provision(city: AdminCity, control: Element): Promise<boolean> {
      const reply = await writes.change(city, { action: "/provision", control });
      if (reply) host.toast("Автоматизация запущена повторно", "info");
      return reply !== undefined;
    }

    // A manager who has left the list since it was drawn, or who is protected, is passed over
    // without a question.
    async function revoke(city: AdminCity, accountKey: string, control: Element): Promise<void> {
      const manager = city.managers.find((each) => each.accountKey === accountKey);
      if (!manager || manager.protected) return;
      const name = manager.full_name || manager.username;
      const title = city.title ?? city.code;
      // The share hangs on the login written in the city, not on the access. A manager who is
      // named there is therefore pointed out in the question.
      const earns = [city.regional_tg, city.regional_director_tg].some((login) => isSameLogin(login, manager.username));
      const duties = leftBehind({ leads: manager.leads ? [title] : [], earnsIn: earns ? [title] : [] });
      const question = [
        `Забрать доступ к городу? ${name} потеряет доступ к городу ${title}. Остальные города и история останутся.`,
        "Если это последний город, вход закроется.",
        ...duties,
      ].join(" ");
      if (!(await host.confirm(question, { danger: true, okLabel: "Забрать этот город" }))) return;
      // `manager` was picked before the question, so the revision sent is the one the person was
      // looking at, even if the list was read again while they decided.
      const body = {
        targetRef: accountKey,
        action: "revoke_city",
        city: city.code,
        expectedRevision: manager.accessRevision,
        expectedActorId: host.state.profile?.id,
      };
      const outcome = await access.send({ path: "/api/admin/account-access", body, about: accountKey, control });
      if (isFailed(outcome)) host.toast(outcome.message, "error");
      if (outcome.kind === "accepted") host.toast("Доступ к этому городу отозван", "success");
      // Read after a failure too, so that the row shows the access the server really has.
      await cities.refresh();
    }

    // The city is looked up at the press by its row's id, so the action gets the data of the
    // latest read. "save" falls through to the default: the form's submit handles it.
    function act(action: string, control: HTMLElement): unknown {
      const city = cityOf(control.closest<HTMLElement>(".city-row")?.dataset.id ?? "");
      if (!city) return undefined;
      switch (action) {
        case "team":
          return globals.openTeamAccessCity(city.code, { section: "access" });
        case "give-city-access":
          return globals.openTeamAccessCity(city.code, { section: "access", login: control.dataset.login });
        case "revoke-city-access":
          return revoke(city, control.dataset.accessRef ?? "", control);
        case "settings":
          return globals.openCitySettings(city);
        case "automation":
          return passport.open(city);
        case "provision":
          return provision(city, control);
        case "rename":
          return rename(city);
        case "archive":
          return archive(city);
        case "cancel":
          return endRenaming();
        default:
          return undefined;
      }
    }

    bindCityEvents(host, {
      find: cityOf,
      save: async (id, body, field) => {
        const city = cityOf(id);
        return city && writes.change(city, { method: "PATCH", body, field });
      },
      // A finished edit goes out without waiting, while each key typed below only queues the
      // field.
      saveRent: (field) => rent.queue(field, { immediate: true }),
    });
    bindActions(host, elements.cityList, {
      click: { action: act, "city-rent-keep": (_mark, button) => rent.keepMine(button) },
      input: { "city-rent": (_value, field) => rent.queue(field) },
    });
    elements.cityList.addEventListener(
      "submit",
      (event) => {
        // Without this the browser would send the form itself and leave the page.
        event.preventDefault();
        const form = event.target as HTMLFormElement;
        const city = cityOf(form.closest<HTMLElement>(".city-row")?.dataset.id ?? "");
        if (city) void saveTitle(city, (form.elements.namedItem("title") as HTMLInputElement).value.trim());
      },
      { signal: host.signal },
    );
    // Listens on the list and not on the field, which comes and goes with each renaming. Escape
    // does nothing while no title is being edited.
    elements.cityList.addEventListener("keydown", (event) => event.key === "Escape" && renaming && endRenaming(), {
      signal: host.signal,
    });
    // A read under way is dropped with the city that was open: when that one is archived, the list would keep it.
    addEventListener("tarkel:city-changed", () => cities.data && host.state.route === "settings" && cities.refresh(), {
      signal: host.signal,
    });
    // An interval takes no signal, so it is cleared by hand when the screen goes.
    const poll = setInterval(followConnecting, POLL_MS);
    host.signal.addEventListener("abort", () => clearInterval(poll));
    elements.addCityButton.addEventListener("click", () => globals.openCityCreateDialog(), { signal: host.signal });
    elements.cityTemplateButton.addEventListener("click", () => globals.openCityTemplate(), { signal: host.signal });

    return {
      async loadAdminCities(): Promise<unknown> {
        if (!sees()) return undefined;
        // Typed rent goes out before the read, so that the reply can already contain it. Otherwise
        // its row would stay held at the old drawing.
        await rent.flushAll();
        if (rightsOf(host.state.profile).managesTeams) void globals.loadInventoryAccessStatus();
        return cities.data ? cities.refresh() : cities.load();
      },
      async openCityAutomation(key: string): Promise<void> {
        // Remembered before the wait: if the person has gone to another screen while the list was
        // loading, no dialog opens over it.
        const { route } = host.state;
        if (!cityOf(key)) await cities.load();
        if (host.state.route !== route) return;
        const city = cityOf(key);
        if (city) await passport.open(city);
        else host.toast("Город не найден", "error");
      },
      // Does nothing until the list has been loaded once.
      refreshAdminCities: () => cities.data && cities.refresh(),
    };
  },
});
