// The practice block: its read and its two commands. They are sent directly, and never wait on the device.
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type {
  ArenaPracticeReply,
  PracticeAction,
  PracticeInvite,
  PracticeOpponent,
} from "../../../contracts/portal-duels";
import type { Reply } from "../../../contracts/reply";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { minutesText } from "../../../lib/domain/counts";
import { PRACTICE_MINUTES, readPracticeMatch } from "../../../lib/domain/practice-records";
import { asRecords, asText, asTexts, isRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { type ArenaReview, confirmArenaTerms } from "../../../lib/screen/arena-review";
import { DIRECT_KEYS } from "../../../lib/screen/arena-sender";
import { createCommand, type Write } from "../../../lib/screen/command";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { report } from "../../../lib/screen/outcome";
import { skeletonHtml } from "../../../lib/screen/placeholders";
import { createRead } from "../../../lib/screen/read";
import { fmtRub, portalPerson } from "../cabinet";
import { freeOpponent, PRACTICE_ACTIONS, practiceHtml, practiceWindow } from "./practice-view";

/**
 * Also compared with the message of a failed read in blockHtml, so the same words do not appear
 * twice.
 */
const FAILURE = "Тренировки не загрузились";
/**
 * Shown both when sending an invitation and when accepting one, so the two sides read the same
 * conditions.
 */
const BEGINS =
  "Приглашение действует 15 минут. Оба участвуют добровольно; соперник может отказаться. Начало — в момент принятия.";
const ENDS = "Матч не начнётся. Денежных последствий нет.";
/**
 * Looked up by the action of a PRACTICE_ACTIONS entry, so a new action there needs its consequence
 * here.
 */
const CONSEQUENCES = {
  accept: BEGINS,
  decline: ENDS,
  cancel: ENDS,
  finish: "Будет сохранён итог по чекам внутри завершённого окна. Можно снова пригласить соперника на тренировку.",
};

/**
 * Turns one loosely typed record into an opponent. Only a literal true makes a person available: a
 * 1 or the text "true" counts as unavailable, so a malformed reply offers fewer rivals rather than
 * wrong ones.
 */
function readOpponent(person: Record<string, unknown>): PracticeOpponent {
  return {
    employeeId: asText(person.employeeId),
    name: asText(person.name),
    level: asText(person.level),
    location: asText(person.location),
    available: person.available === true,
    reasons: asTexts(person.reasons),
  };
}

/**
 * Gives the view one fixed shape whatever the reply holds, so the view need not check types. A
 * current that is not a record becomes null, and availability again needs a literal true.
 */
function parsePractice({ available, reason, current, timezone, ...lists }: Reply): ArenaPracticeReply {
  return {
    ok: true,
    available: available === true,
    reason: asText(reason),
    current: isRecord(current) ? readPracticeMatch(current) : null,
    pending: asRecords(lists.pending).map(readPracticeMatch),
    results: asRecords(lists.results).map(readPracticeMatch),
    recommendedOpponents: asRecords(lists.recommendedOpponents).map(readOpponent),
    opponents: asRecords(lists.opponents).map(readOpponent),
    timezone: asText(timezone),
  };
}

/**
 * The invitation and every later action show the same four rows; only the people and the time
 * differ between them.
 */
function termsOf(people: HtmlValue, time: string): ArenaReview["rows"] {
  return [
    ["Участники", people],
    ["Метрика", "Количество новых чеков в окне матча"],
    ["Время", dotted(time)],
    ["Ставка", dotted([fmtRub(0), "без резерва и удержаний"])],
  ];
}

/**
 * Ties the read, the painting and the commands to one block and hands the read back to the caller.
 * The read and the busy flag are shared by all the handlers inside.
 */
export function createPractice(host: Host, onPainted: () => void) {
  const { state } = host;
  const { portalArenaPractice: block } = findElements({ portalArenaPractice: "element" });
  const command = createCommand(host, { ...DIRECT_KEYS, asksAgain: true, failure: "Не удалось обновить тренировку" });
  const practice = createRead(host, {
    // While portalAs is set there is no address to read from, because this practice belongs to the
    // person's own cabinet; blockHtml has a matching message for that case.
    url: () => (state.portalAs ? undefined : "/api/my/arena-practice"),
    bare: true,
    parse: parsePractice,
    paint: render,
    onStatus: render,
    failure: FAILURE,
  });
  // One flag for the whole block, not one per button. It covers the open review as well as the
  // sending, so an invitation cannot start while another action is being confirmed.
  let isBusy = false;

  // The order of the cases matters: a cabinet opened on another's behalf comes first, then a
  // failed read, then data, and the skeleton only when there is neither data nor failure. A
  // failure therefore hides the cards even if earlier data is still held.
  function blockHtml(): Html {
    const { data, status } = practice;
    if (state.portalAs) return html`<p class="card caption">Личная тренировка доступна фотографу в своём кабинете.</p>`;
    if (status.failure) {
      const action = buttonHtml({ label: "Повторить", marks: { "data-practice-refresh": true } });
      const { message } = status.failure;
      return html`<div class="panel">${emptyHtml({ icon: "cloud-off", title: FAILURE, text: message !== FAILURE && message, action })}</div>`;
    }
    // The id decides which participant counts as the viewer in the results. The fallback applies
    // only to a null or undefined employee_id; an empty one is kept.
    const { employee_id, id } = portalPerson();
    return data ? practiceHtml(data, asText(employee_id ?? id)) : skeletonHtml();
  }

  // Serves both new data and a change of status, so the two cannot draw different things. The
  // callback runs only when patch reports a truthy result.
  function render(): void {
    if (patch(block, blockHtml())) onPainted();
  }

  async function reviewAndSend(review: ArenaReview, write: Write, success: string): Promise<void> {
    // A second press is dropped without a message, since the first review is still open or on its
    // way.
    if (isBusy) return;
    isBusy = true;
    try {
      // Backing out of the review sends nothing. The return is inside the try, so the finally
      // still frees the flag.
      if (!(await confirmArenaTerms(host, review))) return;
      const outcome = await command.send(write);
      // A conflict means that the match has moved on, and the card with it.
      if (report(host, outcome, success) || outcome.kind === "conflict") await practice.reload();
      // Nobody knows whether the rival has it. On a dead line the card stays as it is.
      else if (outcome.kind === "unanswered") await practice.refresh();
    } finally {
      isBusy = false;
    }
  }

  function invite(id: string, control: HTMLElement): unknown {
    // The rival is looked up again in the data now held, because the pressed button may have been
    // painted from an older reply. No data and a rival no longer free end in the same message.
    const opponent = practice.data && freeOpponent(practice.data, id);
    if (!opponent) return host.toast("Обнови список доступных соперников", "error");
    const body: PracticeInvite = { opponentEmployeeId: id, durationMinutes: PRACTICE_MINUTES };
    const review = {
      title: "Приглашение на тренировку",
      rows: termsOf(`Ты и ${opponent.name}`, `${minutesText(PRACTICE_MINUTES)} после принятия соперником`),
      consequence: BEGINS,
      action: "Отправить приглашение",
    };
    return reviewAndSend(review, { path: "/api/my/arena-practice", body, control }, "Приглашение отправлено");
  }

  // Checks the match and then the permission before any review opens, so the user is not asked to
  // agree to something already known to be refused.
  function act(name: string, control: HTMLElement): unknown {
    const { data } = practice;
    // current may be null, hence the optional access. The results are not searched, so an action
    // on a match listed only there ends in the message below.
    const match = data && [data.current, ...data.pending].find((each) => each?.id === control.dataset.practiceId);
    if (!data || !match) return host.toast("Обнови состояние матча", "error");
    // The flag is tested anew against the held match, not trusted from the painted button. The
    // name must also be a known action, which narrows the type for the body and the consequence.
    const allowed = PRACTICE_ACTIONS.find(({ action, flag }) => action === name && match[flag]);
    if (!allowed) return host.toast("Это действие больше недоступно. Обнови матч.", "error");
    // Built before the review opens, so it carries the revision whose terms the user is shown,
    // even if the read brings a newer one meanwhile.
    const body: PracticeAction = { matchId: match.id, action: allowed.action, expectedRevision: match.revision };
    const review = {
      title: "Условия тренировки",
      rows: termsOf(dotted(match.participants.map((person) => typed(person.name))), practiceWindow(match, data)),
      consequence: CONSEQUENCES[allowed.action],
      action: allowed.consent,
    };
    const write = { path: "/api/my/arena-practice/action", body, control };
    return reviewAndSend(review, write, "Состояние тренировки обновлено");
  }

  // Each key is the name of a data mark in the view without its "data-" prefix. The mark's value
  // arrives as the first argument: the rival's id for invite, the action's name for act.
  bindActions(host, block, {
    click: { "practice-refresh": () => practice.reload(), "practice-create": invite, "practice-action": act },
  });
  return practice;
}
