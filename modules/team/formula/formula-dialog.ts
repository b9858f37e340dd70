import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { isMonthIso, payrollRange } from "../../../lib/domain/calendar";
import { PAST_SNAPSHOT_REFUSAL, WEIGHTS_REFUSAL, weightTotal } from "../../../lib/domain/rating";
import { asNumber, asText, isRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { createForm } from "../../../lib/screen/form";
import { fieldsOf } from "../../../lib/screen/form-fields";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { createModal } from "../../../lib/screen/modal";
import { isFailed } from "../../../lib/screen/outcome";
import { createRead } from "../../../lib/screen/read";
import { mayEditTeam } from "../access";
import { formulaHtml, GROUPS, parseFormula, typedFormula } from "./formula-fields";

/** The formula is the network's; the city and the month are those of a snapshot. */
export interface FormulaOpening {
  city: string;
  month: string;
  onActivated(): unknown;
}

const RULES = "/api/ratings/rules";

function snapshotText(reply: Reply, monthEnd: string): string {
  const [asked, frozen] = [asText(reply.requestedSnapshotDate) || monthEnd, asText(reply.snapshotDate)];
  const count = asNumber(reply.inserted);
  return reply.canonicalized === true
    ? `Запрошено до ${asked}; зафиксировано по последнему закрытому дню ${frozen || "—"}. Новых записей ${count}.`
    : `Снимок ${frozen || asked}: новых записей ${count}.`;
}

export function createFormulaDialog(host: Host) {
  const elements = findElements({
    ratingRuleDialog: "dialog",
    ratingRuleForm: "form",
    ratingRuleBody: "element",
    ratingRuleFoot: "element",
    ratingRuleStatus: "element",
  });
  const activation = createCommand(host, { failure: "Не удалось сохранить" });
  const snapshot = createCommand(host, { failure: "Снимок не создан" });
  const say = (text: string) => void paintText(elements.ratingRuleStatus, text);
  let opening: FormulaOpening | undefined;

  const rules = createRead(host, {
    url: () => RULES,
    parse: parseFormula,
    paint: render,
    onStatus: render,
    failure: "Настройки недоступны",
  });
  const form = createForm(host, elements.ratingRuleForm, {
    read(fields) {
      const body = rules.data && typedFormula(fields, rules.data);
      const isWhole = body && GROUPS.every((group) => weightTotal(body[group]) === 100);
      return isWhole ? body : fields.refuse(WEIGHTS_REFUSAL);
    },
    send: (body) => activation.send({ path: RULES, body: { ...body, before: rules.data?.version } }),
    present({ reply: { current } }) {
      return isRecord(current) ? { show: () => rules.amend(() => parseFormula(current)) } : undefined;
    },
    onSending: (isSending) => say(isSending ? "Создаю новую версию…" : ""),
    success: "Новая версия формулы активна",
    done(outcome, { isLate }) {
      if (outcome.kind === "accepted" && !isLate) rules.amend(() => parseFormula(outcome.reply));
      return opening?.onActivated();
    },
  });
  const modal = createModal(host, elements.ratingRuleDialog, { isDirty: form.isDirty });

  function showSums(): void {
    const typed = rules.data && typedFormula(fieldsOf(elements.ratingRuleForm), rules.data);
    for (const group of GROUPS) {
      const total = weightTotal(typed?.[group] ?? {});
      const sum = elements.ratingRuleBody.querySelector(`[data-rating-rule-sum=${group}]`);
      paintText(sum, `сумма ${total}%`);
      sum?.classList.toggle("is-error", total !== 100);
    }
  }

  function render(): void {
    const { data, status } = rules;
    const failure =
      status.failure && emptyHtml({ icon: "cloud-off", title: "Формула недоступна", text: status.failure.message });
    const content = data
      ? formulaHtml(data, mayEditTeam(host))
      : (failure ?? html`<p class="empty">Загружаю активную формулу…</p>`);
    elements.ratingRuleFoot.hidden = !data || !mayEditTeam(host);
    if (!paint(elements.ratingRuleBody, content)) return;
    showSums();
    form.markClean();
  }

  async function takeSnapshot(_mark: string, control: HTMLElement): Promise<void> {
    const asked = opening;
    if (!asked || !isMonthIso(asked.month)) return say("Выбери корректный месяц рейтинга");
    if (asked.month !== host.city.businessDate().slice(0, 7)) return say(PAST_SNAPSHOT_REFUSAL);
    const range = payrollRange(asked.month, "month");
    say("Фиксирую снимок без изменения текущего рейтинга…");
    const outcome = await snapshot.send({
      path: "/api/ratings/snapshot",
      body: { city: asked.city, ...range },
      control,
    });
    if (opening !== asked) return;
    if (isFailed(outcome)) say(outcome.message);
    else if (outcome.kind === "accepted") say(snapshotText(outcome.reply, range.to));
  }

  bindActions(host, elements.ratingRuleBody, {
    click: { "rating-snapshot": takeSnapshot },
    input: { "rating-rule-weight": showSums },
  });

  return function openRatingFormula(next: FormulaOpening): Promise<boolean> {
    opening = next;
    form.begin();
    rules.clear();
    modal.open();
    return rules.load();
  };
}
