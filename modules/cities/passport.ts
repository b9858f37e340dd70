// What a city is connected to, and what keeps it from being ready.
import type { AdminCity, CityVerification } from "../../contracts/cities";
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { paintText } from "../../lib/dom/paint";
import { patch } from "../../lib/dom/patch";
import { globals } from "../../lib/globals";
import { accepted, exchange } from "../../lib/net/api";
import { errorMessage } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createCommand } from "../../lib/screen/command";
import { createModal } from "../../lib/screen/modal";
import { isFailed } from "../../lib/screen/outcome";
import { cityCreateFriendlyError } from "./help";
import {
  cityCreateIssueHelp,
  cityCreateRetryLabel,
  guidanceHtml,
  progressMeterHtml,
  queueHtml,
  stagesHtml,
  vkHtml,
} from "./progress";
import { parseConnection, parseVerification } from "./record";
import { rightsOf } from "./rights";

/**
 * These two parts are enough for the title and the body, so both helpers can be handed a whole
 * AdminCity.
 */
type Connection = Pick<AdminCity, "automation" | "provision">;

/**
 * getTime() is NaN for text that Date cannot read, so a malformed timestamp is shown as a dash
 * instead of "Invalid Date".
 */
function formatCityAutomationDateTime(value: string): string {
  const moment = new Date(value);
  return Number.isNaN(moment.getTime()) ? "—" : moment.toLocaleString(globals.currentCityLocale());
}

/**
 * The order of the tests is the order of importance: a finished or archived city keeps its own
 * title even when help exists, help comes before the plain paused and error titles, and the queue
 * is mentioned last.
 */
function summaryTitle({ automation, provision }: Connection, help: string | undefined): string {
  const known = { ready: "Инфраструктура готова", archived: "Город архивирован" }[automation.overall as string];
  if (known ?? help) return known ?? help ?? "";
  if (automation.overall === "paused") return "Автоматизация приостановлена";
  if (automation.overall === "error") return "Нужна проверка";
  // Position 1 counts as already being worked on, as does 0; position 3 gives "В очереди · место
  // 3".
  return provision.queuePosition > 1 ? `В очереди · место ${provision.queuePosition}` : "Автоматизация выполняется";
}

/**
 * The help is worked out once here and shared by the title, the guidance panel and the stage list,
 * so the three cannot disagree about the same error.
 */
function passportHtml(connection: Connection): Html {
  const { automation, provision } = connection;
  const { stages, overall, attempts, updatedAt, currentStage, stageAgeMinutes, nextAttemptAt, lastError, vk } =
    automation;
  const help = cityCreateIssueHelp(automation, provision);
  // Must match INFRASTRUCTURE in progress.ts, or this count and the meter would differ. Later
  // stages are left out of the count but still listed, because stagesHtml gets the full array.
  const infrastructure = stages.slice(0, 9);
  // With twelve stages and four of the first nine ready this starts with "4/9 этапов"; with no
  // stages it is "0/9". A missing current stage or next attempt leaves a falsy entry, which the
  // filter below drops before the facts are joined.
  const facts = [
    `${infrastructure.filter(({ status }) => status === "ready").length}/${infrastructure.length || 9} этапов`,
    `попыток ${attempts}`,
    formatCityAutomationDateTime(updatedAt),
    currentStage && `сейчас: ${currentStage.label}${stageAgeMinutes > 0 ? ` (${stageAgeMinutes} мин)` : ""}`,
    nextAttemptAt && cityCreateRetryLabel(nextAttemptAt),
  ];
  // The error paragraph appears only without help, since the guidance panel otherwise explains the
  // trouble. The time of the next attempt falls back to the one in provision when automation has
  // none.
  return html`<div class="status-${overall}"><h3 class="title">${summaryTitle(connection, help?.title)}</h3><p class="note">${dotted(facts.filter(Boolean) as string[])}</p></div>
    ${!help && lastError && html`<p class="tone-bad">${cityCreateFriendlyError(lastError)}</p>`}
    ${queueHtml(provision)}${progressMeterHtml(stages, overall)}${guidanceHtml(help, nextAttemptAt || provision.nextAttemptAt)}
    ${vkHtml(vk)}${stagesHtml(stages, help)}`;
}

/**
 * parseVerification reduces the state to "ready" or "attention", so one flag is enough to choose
 * both the heading and the class.
 */
function verificationHtml({ state, passed, total, verifiedAt, blockers, warnings }: CityVerification): Html {
  const isReady = state === "ready";
  return html`<section class="panel city-guidance ${isReady ? "is-ready" : ""}">
    <h3>${isReady ? "Контрольная проверка пройдена" : "Нужна проверка этапов"}</h3>
    <p class="note">${`${passed}/${total} этапов подтверждены`} · ${formatCityAutomationDateTime(verifiedAt)}</p>
    ${blockers.length > 0 && html`<ul>${blockers.map(({ label, detail }) => html`<li><b>${label}</b>: ${cityCreateFriendlyError(detail, false)}</li>`)}</ul>`}
    ${warnings.length > 0 && html`<p class="note">${warnings.join(" · ")}</p>`}
  </section>`;
}

/**
 * The caller supplies the actions that reach beyond this dialog. Only the answer of provision is
 * read here, to decide whether the passport closes.
 */
interface Acts {
  archive(city: AdminCity): unknown;
  rename(city: AdminCity): unknown;
  /** Answers whether the server has it. */
  provision(city: AdminCity, control: Element): Promise<boolean>;
}

/**
 * One dialog serves every city, so its elements, the shown city and the opening counter outlive
 * each visit. Slow work has to prove that it still belongs to the current visit before it draws
 * anything.
 */
export function createPassport(host: Host, acts: Acts) {
  const elements = findElements({
    cityAutomationDialog: "dialog",
    cityAutomationTitle: "element",
    cityAutomationBody: "element",
    cityAutomationVerification: "element",
    cityAutomationArchive: "button",
    cityAutomationRename: "button",
    cityAutomationTeam: "button",
    cityAutomationRetry: "button",
    cityAutomationVerify: "button",
  });
  const modal = createModal(host, elements.cityAutomationDialog);
  const check = createCommand(host, { failure: "Проверка не выполнена", keyField: false });
  // Set by each render and not cleared on closing, so it may name a city whose passport is no
  // longer open; follow therefore asks the modal first.
  let shown: AdminCity | undefined;
  // Goes up by one at each open. Async work remembers the number it began with, which also tells
  // apart two visits to the same city. Closing leaves it unchanged, so isOpen has to be tested as
  // well.
  let opening = 0;

  // Replaces the shown city, so the next click acts on the newest data. The verification panel is
  // left alone, which lets a check result survive a refresh or a reread list.
  function render(city: AdminCity): void {
    shown = city;
    const { overall } = city.automation;
    // Both states must agree: overall "waiting" with status "not_queued" is not running, so an
    // active city outside the queue can still be checked or started.
    const isRunning =
      ["running", "waiting"].includes(overall) &&
      ["pending", "provisioning", "retry_wait", "archiving"].includes(city.provision.status);
    const { edits, archives, managesTeams } = rightsOf(host.state.profile);
    paintText(elements.cityAutomationTitle, `Автоматизация · ${city.title}`);
    patch(elements.cityAutomationBody, passportHtml(city));
    // Disabling follows the state of the city, while hiding below follows the rights of the
    // profile; neither stands in for the other.
    elements.cityAutomationVerify.disabled = elements.cityAutomationRetry.disabled = isRunning || !city.is_active;
    elements.cityAutomationTeam.disabled = elements.cityAutomationRename.disabled = !city.is_active;
    elements.cityAutomationArchive.disabled = !city.is_active;
    elements.cityAutomationArchive.hidden = !archives;
    elements.cityAutomationTeam.hidden = !managesTeams;
    for (const button of [elements.cityAutomationVerify, elements.cityAutomationRetry, elements.cityAutomationRename]) {
      button.hidden = !edits;
    }
  }

  async function refresh(city: AdminCity): Promise<void> {
    const turn = opening;
    const isCurrent = host.capture();
    // An answer may be drawn only if no newer opening has begun, the captured host state still
    // holds and the dialog is open. A late failure is dropped in the same way, without a toast.
    const stands = () => turn === opening && isCurrent() && modal.isOpen();
    try {
      // Encoding keeps an id that contains a slash or a question mark within one path segment.
      const path = `/api/cities/${encodeURIComponent(city.id)}/automation`;
      const reply = accepted(
        await exchange(host.transport, path, { cache: "no-store" }),
        "Не удалось загрузить паспорт",
      );
      // The city from the opening fills in whatever the reply leaves out, so a reply with progress
      // alone does not lose the title or the flags.
      if (stands()) render(parseConnection(reply, city));
    } catch (error) {
      if (stands()) host.toast(errorMessage(error, "Не удалось загрузить паспорт"), "error");
    }
  }

  /** A late answer belongs to the city and the opening that asked for it. */
  async function verify(city: AdminCity, control: HTMLElement): Promise<void> {
    const turn = opening;
    const label = control.textContent ?? "";
    control.textContent = "Проверяем…";
    const path = `/api/cities/${encodeURIComponent(city.id)}/automation/verify`;
    const outcome = await check.send({ path, about: city.id, control });
    // Restored before the test for a late answer, because the same button serves the next opening
    // and would otherwise go on showing the progress text.
    control.textContent = label;
    if (turn !== opening || !modal.isOpen()) return;
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    // Any outcome that is neither failed nor accepted ends here without a message.
    if (outcome.kind !== "accepted") return;
    const verification = parseVerification(outcome.reply.verification);
    patch(elements.cityAutomationVerification, verificationHtml(verification));
    // An accepted request only means that the check ran; the parsed state tells whether the city
    // passed it.
    if (verification.state === "ready") host.toast("Город полностью проверен", "success");
    else host.toast("Проверка завершена: есть незакрытые этапы", "warn");
  }

  bindActions(host, elements.cityAutomationDialog, {
    click: {
      // An action other than the four tested below falls through to provisioning, so a new button
      // needs its own branch before that point.
      async passport(action, control) {
        // Both are read before the first await, since another city may be on screen by the time
        // provisioning answers.
        const [city, turn] = [shown, opening];
        if (!city) return;
        if (action === "verify") return verify(city, control);
        if (action === "archive") return acts.archive(city);
        if (action === "team") return globals.openCityTeam(city.code, city.id, city.title ?? city.code);
        if (action === "rename") {
          modal.close();
          return acts.rename(city);
        }
        // What an earlier check found is what the repeat is about to change.
        patch(elements.cityAutomationVerification, html``);
        // A false answer keeps the passport open. So does a newer opening, which must not be
        // closed by the result of an earlier one.
        if ((await acts.provision(city, control)) && turn === opening) modal.close();
      },
    },
  });

  return {
    isOpen: modal.isOpen,
    // The order matters: the counter first makes older requests stale, the previous check result
    // is wiped, and the known data is drawn at once. The modal must be open before refresh, whose
    // answer is ignored while isOpen is false.
    async open(city: AdminCity): Promise<void> {
      opening += 1;
      patch(elements.cityAutomationVerification, html``);
      render(city);
      modal.open();
      await refresh(city);
    },
    /** The list was read again under the open passport. */
    follow(cities: readonly AdminCity[]): void {
      // A city that is gone from the new list leaves the passport as it was drawn.
      const city = modal.isOpen() && cities.find(({ id }) => id === shown?.id);
      if (city) render(city);
    },
  };
}
