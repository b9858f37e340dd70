// The wizard that opens a new city: its data, its team, the server's check, and its connection stage by stage.
import type { AdminCity, CityCreateBody } from "../../../contracts/cities";
import { warnOnFailure } from "../../../lib/async";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { noteMoved } from "../../../lib/dom/not-taken";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { actorRefOf } from "../../../lib/domain/identity";
import { globals } from "../../../lib/globals";
import { accepted, sendJson } from "../../../lib/net/api";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { answerTo } from "../../../lib/screen/answer";
import { createCommand } from "../../../lib/screen/command";
import { followWrite } from "../../../lib/screen/follow";
import { clearProblem, showProblem } from "../../../lib/screen/form-fields";
import { stepsHtml } from "../../../lib/screen/look/editor";
import { createModal } from "../../../lib/screen/modal";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import type { Listed } from "../../../lib/screen/unheard";
import { parseConnection, parsePreflight } from "../record";
import { mayManageTeams } from "../rights";
import { createTeamEditor } from "../team/editor";
import { askCities, namedMembers, readTemplate } from "../team/people";
import { cityWrite } from "../writes";
import { type Check, checksHtml } from "./checks";
import { createDetails } from "./details";
import { createDrafts } from "./draft";
import { createFollower } from "./follower";
import { isStopped, progressHtml, type Standing } from "./progress-view";
import "./wizard.css";

/**
 * Types the function that `offers` names and `mount` returns. The three names have to stay the
 * same.
 */
declare global {
  interface Globals {
    openCityCreateDialog(): Promise<void>;
  }
}

const STEPS = { details: "Данные", team: "Команда", preflight: "Проверка", progress: "Создание" };
type Step = keyof typeof STEPS;
/**
 * The order of the keys is the order of the steps: `render` finds the current place in this list
 * and passes the labels in the same order.
 */
const STEP_NAMES = Object.keys(STEPS) as Step[];

const ALL_CITIES = "/api/cities?all=1";
const NEEDS_NETWORK = "Город с командой требует подключения и отдельного подтверждения. Предложение остаётся в форме";

export default defineEntry({
  offers: ["openCityCreateDialog"],
  // The state below belongs to the one wizard of this screen and is set anew by `open`.
  // Asynchronous work takes the current `opening` object as `own` and compares it by identity
  // after waiting. An answer that comes after a close or a new opening then finds another object
  // and leaves the form alone.
  mount(host) {
    const elements = findElements({
      cityCreateDialog: "dialog",
      cityForm: "form",
      cityCreateTitle: "element",
      cityCreateSteps: "element",
      cityCreateBody: "element",
      cityCreateTeamEditor: "element",
      cityCreatePreflight: "element",
      cityCreateProgress: "element",
      cityCreateFoot: "element",
      cityCreateBack: "button",
      cityCreateOpenPassport: "button",
      cityCreateRates: "button",
      cityCreatePrimary: "button",
    });
    const creation = createCommand(host, { failure: "Не удалось создать город" });
    const repetition = createCommand(host, { failure: "Не удалось повторить этап", keyField: false });
    const drafts = createDrafts();
    const details = createDetails(host);
    // An empty string stands for no profile. `create` compares this value with the one taken at
    // the opening.
    const actor = () => (host.state.profile ? actorRefOf(host.state.profile) : "");

    /** What began for an earlier opening or for another account is over. */
    let opening = { actor: "", entityKey: "", people: Promise.resolve(false) };
    let step: Step = "details";
    // Stays undefined until a check begins, which is how `goBack` knows whether there is a check
    // to return to.
    let check: Check | undefined;
    /** The very city that the last check has passed. */
    let passed: CityCreateBody | undefined;
    let standing: Standing = { kind: "starting" };
    // Set once a created city is known. From then on the primary button of the last step repeats
    // that city's connection and creates nothing.
    let city: AdminCity | undefined;
    /** A check, a creation or a repeat is under way. */
    let isBusy = false;
    const team = createTeamEditor(host, elements.cityCreateTeamEditor, {
      kind: "create",
      changed() {
        // `create` sends `passed` as it stands, so a changed team must drop it, or the team from
        // before the change could be sent.
        passed = undefined;
        render();
      },
    });

    const follower = createFollower(host, {
      of(next) {
        // Compared before `city` is replaced. The follower reports every few seconds, and the list
        // is read again only when the provision status has changed.
        const isNews = city?.provision.status !== next.provision.status;
        city = next;
        standing = { kind: "followed", connection: next };
        if (isNews) void globals.refreshAdminCities();
        render();
      },
      failed(interruption) {
        // The last known connection stays on screen with the reason beside it. The next successful
        // look sets a new standing without `interruption`, which clears the message.
        if (standing.kind === "followed") standing = { ...standing, interruption };
        render();
      },
    });

    const modal = createModal(host, elements.cityCreateDialog, {
      closed() {
        follower.stop();
        // Before the last step, or after a failed creation, the proposal still belongs to the
        // form. Once it is queued or followed, keeping a draft would offer the same city again.
        const isOpen = step !== "progress" || standing.kind === "failed";
        if (isOpen && details.read().title) drafts.keep(draftOf(bodyOfForm()));
        // The values stay the same but the identity changes, so whatever still runs for this
        // opening fails its `own !== opening` test. This comes after the draft is kept, which
        // reads the opening's actor.
        opening = { ...opening };
      },
    });

    const bodyOfForm = (): CityCreateBody => ({ ...details.read(), team: team.payload() });

    // Permanent members are left out because `readPeople` brings them anew at the next opening.
    const draftOf = (body: CityCreateBody) => ({
      body,
      members: team.members().filter(({ isPermanent }) => !isPermanent),
      actor: opening.actor,
    });

    const titles = (): Record<Step, string> => ({
      details: "Создание города",
      team: "Команда города",
      preflight: "Проверка готовности",
      progress: `Создаём ${city?.title || details.read().title}`,
    });

    // In the check step the order matters: busy first, then passed, then another try. In the last
    // step the button shows only when the creation failed or the followed city has stopped, so a
    // queued or running one offers no repeat.
    function primary(): { label: string; icon: string; isHidden?: boolean } {
      if (step === "details") return { icon: "arrow-right", label: "Продолжить" };
      if (step === "team") return { icon: "scan-line", label: "Проверить" };
      if (step === "preflight") {
        if (isBusy) return { icon: "loader-circle", label: "Проверяем" };
        if (passed) return { icon: "circle-check-big", label: "Создать город" };
        return { icon: "refresh-cw", label: "Проверить снова" };
      }
      const isHeldUp = standing.kind === "failed" || (standing.kind === "followed" && isStopped(standing.connection));
      return { icon: "refresh-cw", label: isBusy ? "Запускаем" : "Повторить этап", isHidden: !isHeldUp };
    }

    /** A proposal that waits on the device has no way back: changed and sent again, it would become two cities. */
    const hasWayBack = () =>
      !isBusy && (step === "team" || step === "preflight" || (step === "progress" && standing.kind === "failed"));

    // Draws the whole wizard from the variables above, hidden panes included. A change to any of
    // them shows only after this has run.
    function render(): void {
      const place = STEP_NAMES.indexOf(step);
      // This local flag hides the imported `isFailed` within `render`.
      const isFailed = step === "progress" && standing.kind === "failed";
      patch(elements.cityCreateSteps, stepsHtml(Object.values(STEPS), place, isFailed ? [place] : []));
      paintText(elements.cityCreateTitle, titles()[step]);
      for (const pane of elements.cityCreateBody.querySelectorAll<HTMLElement>("[data-city-create-pane]")) {
        pane.hidden = pane.dataset.cityCreatePane !== step;
      }
      patch(elements.cityCreatePreflight, check ? checksHtml(check) : html``);
      patch(elements.cityCreateProgress, progressHtml(standing));
      elements.cityCreateBack.hidden = !hasWayBack();
      // Both buttons lead to things of an existing city, so the last step alone is not enough to
      // show them.
      for (const button of [elements.cityCreateOpenPassport, elements.cityCreateRates])
        button.hidden = step !== "progress" || !city;
      const { cityCreatePrimary: button } = elements;
      const { label, icon: name, isHidden = false } = primary();
      button.hidden = isHidden;
      button.disabled = isBusy;
      // The second click of a double click was meant for the step before, whichever button lies there now.
      if (patch(button, html`${icon(name)}${label}`)) noteMoved(elements.cityCreateFoot);
    }

    // Clears the old problem, so a caller that wants to show one must do it after `go`, as
    // `submit` does.
    function go(next: Step): void {
      step = next;
      clearProblem(elements.cityForm);
      render();
      elements.cityCreateBody.scrollTop = 0;
    }

    /** Without a network there was no check to go back to. */
    function goBack(): void {
      // `passed` is untouched on the way back. From a failed creation the user returns to the
      // check step and can create with the same body, as long as the team has not changed.
      const before: Record<Step, Step> = {
        details: "details",
        team: "details",
        preflight: "team",
        progress: check ? "preflight" : "team",
      };
      go(before[step]);
    }

    /** Answers whether those who are in every city have come. */
    async function readPeople(own: typeof opening): Promise<boolean> {
      try {
        const permanent = await namedMembers(host, await readTemplate(host));
        if (own !== opening) return false;
        // The members are read after the waiting, so people added meanwhile are kept. The
        // permanent ones go first and are locked.
        team.set([...permanent.map((member) => ({ ...member, locked: true })), ...team.members()]);
        return true;
      } catch (error) {
        if (own === opening) host.toast(errorMessage(error, "Не удалось загрузить шаблон"), "error");
        return false;
      }
    }

    function bringPeople(): Promise<boolean> {
      // Written into the same object, so its identity holds and `goToTeam` can wait for this very
      // read instead of starting another.
      opening.people = readPeople(opening);
      return opening.people;
    }

    async function open(): Promise<void> {
      // Opening twice does nothing while the dialog is open, and neither does opening without the
      // right to manage teams.
      if (modal.isOpen() || !mayManageTeams(host)) return;
      const own = { actor: actor(), entityKey: `city:new:${crypto.randomUUID()}`, people: Promise.resolve(false) };
      // Set before the draft is awaited. If `open` is called again meanwhile, the earlier call
      // finds another object below and gives up, so the form is filled once.
      opening = own;
      const draft = await drafts.find(own.actor);
      if (own !== opening || modal.isOpen()) return;

      // The reset has to come before `details.fill`, or it would wipe the draft's values.
      elements.cityForm.reset();
      [check, passed, city, isBusy, standing] = [undefined, undefined, undefined, false, { kind: "starting" }];
      details.fill(draft?.body);
      team.begin(draft?.members);
      go("details");
      modal.open();
      details.focus();
      // Not awaited, so the wizard appears at once; `goToTeam` waits for the people when they are
      // needed. It starts after `team.begin`, as the permanent members are added to the team that
      // is there.
      void bringPeople();
      // A creation can wait on the device only once the cities were read there.
      askCities(host, ALL_CITIES, "Не удалось загрузить города").catch(() => {});
    }

    async function runCheck(body: CityCreateBody): Promise<void> {
      const own = opening;
      // Leaves before any state changes, so a wizard without a network stays on its step.
      if (!navigator.onLine) return proposeOffline(body);
      [check, passed, isBusy] = ["running", undefined, true];
      go("preflight");
      try {
        const answer = await sendJson(host.transport, "POST", "/api/cities/preflight", body);
        // The body goes in as well, because a reply may name only the values that the server takes
        // differently.
        const reply = parsePreflight(accepted(answer, "Проверка недоступна"), body);
        if (own !== opening) return;
        check = reply;
        // What the server normalized is what will be created, not what was typed. A reply that is
        // not ready leaves `passed` empty, and the button offers another check.
        if (reply.ready) passed = reply.normalized;
        details.show(reply.normalized.timezone, reply.countryProfile);
      } catch (error) {
        if (own !== opening) return;
        check = { failure: errorMessage(error, "Проверка недоступна") };
      }
      // The early returns above skip this on purpose: they belong to an opening that is over, and
      // `open` resets the flag for the next one.
      isBusy = false;
      render();
    }

    async function proposeOffline(body: CityCreateBody): Promise<void> {
      // Without a team the creation may wait on the device, so it goes on to `create` unchecked.
      // With a team nothing is sent: the draft is stored and the wizard stays where it is.
      if (!body.team.length) {
        host.toast(
          "Без подключения проверка внешних ресурсов будет выполнена сервером после приёма предложения",
          "info",
        );
        return create(body);
      }
      // The message depends on whether the store succeeded, so it promises a saved copy only when
      // there is one.
      const message = (await drafts.store(draftOf(body)))
        ? "Город и команда сохранены на устройстве. Подключитесь, повторите проверку и подтвердите создание"
        : "Город и команда остаются в форме. Подключитесь, повторите проверку и подтвердите создание";
      host.toast(message, "info");
    }

    /** Grants access, so a city with a team goes straight to the server; any other may wait on the device. */
    async function send(body: CityCreateBody, { entityKey }: typeof opening): Promise<Outcome | undefined> {
      const path = "/api/cities";
      if (!body.team.length) {
        const offline = { domain: "cities", operation: "city.create", city: "personal", current: null, entityKey };
        return answerTo(host, await creation.send({ path, body, offline: { ...offline, title: body.title } }));
      }
      // Stored before anything is sent, so the proposal outlives a lost answer or a closed page.
      await drafts.store(draftOf(body));
      // Undefined tells `create` that nothing was sent, and it shows `NEEDS_NETWORK`.
      if (!navigator.onLine) return undefined;
      // A server that does not know the key would refuse a repeat for the city that the first attempt has made.
      const listed: Listed = {
        path: ALL_CITIES,
        shown: { cities: [] },
        partOf: ({ cities }) => ({ items: cities }),
        // Code and title must both agree. Another city that took the same code has another title,
        // so it is not mistaken for this one.
        isSame: ({ code, title }) => code === body.code && title === body.title,
      };
      const first = await creation.send({ path, body, listed });
      // One more try, and only when no answer came. The same `listed` lets it find a city that the
      // first attempt has made.
      const outcome = first.kind === "unanswered" ? await creation.send({ path, body, listed }) : first;
      if (outcome.kind !== "accepted" || !outcome.found) return outcome;
      // A city found in the list comes with its id only. The reply is put together from the sent
      // body, in the shape that `parseConnection` reads in `create`.
      return { ...outcome, reply: { ok: true, city: { ...body, id: outcome.found } } };
    }

    /** The switcher and the list have it at once, whatever became of the wizard. */
    function welcome(created: AdminCity, own: typeof opening): void {
      void drafts.drop();
      // One after the other: the admin list is read again once the switcher's cities are there.
      void globals.refreshCities().then(() => globals.refreshAdminCities());
      if (own !== opening) return;
      city = created;
      // Shows the created city before the follower's first look has come back.
      standing = { kind: "followed", connection: created };
      render();
      void follower.follow(created);
    }

    function fail(message: string, own: typeof opening, isUnknown = false): void {
      // The wizard this belonged to is closed or opened anew, so the message goes to a toast and
      // the form is left alone.
      if (own !== opening) {
        host.toast(message, "error");
        return;
      }
      // A later attempt gets its own key, apart from the one that failed. The object is changed in
      // place, so `own === opening` still holds for what is running.
      own.entityKey = `city:new:${crypto.randomUUID()}`;
      standing = { kind: "failed", message, isUnknown };
      render();
    }

    async function create(body: CityCreateBody): Promise<void> {
      const own = opening;
      // The account can change while the dialog is open. The proposal was made under the former
      // one, so nothing is sent and the step stays as it is.
      if (own.actor !== actor()) {
        return host.toast("Аккаунт изменился. Откройте форму заново; предложение не отправлено", "error");
      }
      [standing, isBusy] = [{ kind: "starting" }, true];
      go("progress");
      const outcome = await send(body, own);
      // Lowered before the branches below, since they render and the button would otherwise stay
      // disabled. An earlier opening must not touch the flag of a newer one.
      if (own === opening) isBusy = false;
      if (!outcome) return fail(NEEDS_NETWORK, own);
      // `unanswered` marks the failure as unknown, which lets `submit` send the same passed body
      // again without a new check.
      if (isFailed(outcome)) return fail(outcome.message, own, outcome.kind === "unanswered");
      if (outcome.kind === "accepted") return welcome(parseConnection(outcome.reply), own);
      if (outcome.kind === "queued") await awaitReceipt(outcome.key, own, (created) => welcome(created, own));
    }

    /** A refusal is shown here, so it need not stay in the queue and hold back what follows. */
    function awaitReceipt(key: string, own: typeof opening, confirmed: (city: AdminCity) => void): void {
      standing = { kind: "queued" };
      // The queue holds the proposal now, so a draft beside it would be a second copy.
      void drafts.drop();
      render();
      followWrite(host, key, (write) => {
        if (write.state === "confirmed") confirmed(parseConnection(write.reply));
        if (write.state !== "refused") return;
        warnOnFailure("[cities] a refused city stays in the outbox", () =>
          globalThis.TarkelPWA?.discardRejected(write.entry),
        );
        // When the wizard was closed meanwhile, `fail` turns this into a toast.
        fail(write.message, own);
      });
    }

    function repeatFailed({ automation, provision, managers }: AdminCity, lastError: string): void {
      // A changed copy for the screen only; `city` keeps what the server last said. Both statuses
      // become `error`, so `isStopped` is true and the repeat button returns. The new error goes
      // into both parts because the summary reads the automation's first.
      const connection = {
        managers,
        automation: { ...automation, overall: "error", lastError },
        provision: { ...provision, status: "error", lastError },
      } as const;
      standing = { kind: "followed", connection };
      render();
    }

    async function repeat(stopped: AdminCity): Promise<void> {
      const own = opening;
      isBusy = true;
      render();
      const outcome = await answerTo(host, await repetition.send(cityWrite(stopped, { action: "/provision" })));
      if (own !== opening) return;
      isBusy = false;
      if (isFailed(outcome)) return repeatFailed(stopped, outcome.message);
      // The standing stays as it is until the follower's first look replaces it.
      if (outcome.kind === "accepted") return void follower.follow(stopped);
      if (outcome.kind !== "queued") return;
      // While queued the primary button is hidden, so the same repeat cannot be sent twice from
      // here.
      standing = { kind: "queued" };
      render();
      followWrite(host, outcome.key, (write) => {
        // The list takes a refused one out of the queue, which is no second ending.
        if (own !== opening || standing.kind !== "queued" || write.state === "waiting") return;
        // A refusal brings back the stopped city with the reason. Any other ending starts the
        // follower, which reads the real state from the server.
        if (write.state === "refused") repeatFailed(stopped, write.message);
        else void follower.follow(stopped);
      });
    }

    function giveAccount({ code }: AdminCity): void {
      // Closing first stops the follower and ends this opening before the other dialog comes up.
      modal.close();
      void globals.openTeamAccessCity(code, { section: "access", lacksManager: true });
    }

    async function goToTeam(): Promise<void> {
      const own = opening;
      isBusy = true;
      render();
      // Waits for the read that `open` began, and starts a second one only if the first brought
      // nobody. If that fails too, the step stays and the toast of `readPeople` gives the reason.
      const hasPeople = (await own.people) || (await bringPeople());
      if (own !== opening) return;
      isBusy = false;
      if (!hasPeople) return render();
      go("team");
      team.focus();
    }

    async function submit(): Promise<void> {
      if (isBusy) return;
      // An existing city is asked about first, so a press in the last step repeats its connection
      // and cannot create it again.
      if (step === "progress" && city) return repeat(city);
      // Only a creation whose result is unknown may go out again as it was. After a plain refusal
      // the press falls through to the form's tests and a new check.
      const mayRepeat = step === "progress" && standing.kind === "failed" && standing.isUnknown;
      if (passed && (step === "preflight" || mayRepeat)) return create(passed);
      const body = bodyOfForm();
      const lacking = !body.title ? "title" : !body.code && "code";
      if (lacking) {
        go("details");
        return showProblem(
          elements.cityForm,
          lacking === "title" ? "Укажи название города" : "Укажи код города",
          lacking,
        );
      }
      if (step === "details") return goToTeam();
      const problem = team.problem();
      if (!problem) return runCheck(body);
      // First the step, then the problem: `go` clears whatever problem is shown.
      go("team");
      showProblem(elements.cityForm, problem);
    }

    bindActions(host, elements.cityCreateDialog, {
      click: {
        async "city-create"(action) {
          if (action === "back" && hasWayBack()) return goBack();
          // The passport lives among the settings, which need not be loaded under this wizard.
          if (action === "account" && city) return giveAccount(city);
          if (action === "rates" && city) return globals.openCitySettings(city);
          if (action === "passport" && city && (await host.load("settings")))
            return globals.openCityAutomation(city.id);
        },
      },
    });
    const { signal } = host;
    elements.cityForm.addEventListener(
      "submit",
      (event) => {
        // Without this the browser would submit the form itself, and could close the dialog or
        // leave the page.
        event.preventDefault();
        void submit();
      },
      { signal },
    );
    elements.cityForm.addEventListener("input", () => clearProblem(elements.cityForm), { signal });

    return { openCityCreateDialog: open };
  },
});
