// «Ревизия» and «История»: the monthly stock-take, and those that are finished.
import type { Html } from "../../../contracts/html";
import type { InventoryRevision, InventoryRevisionLine, RevisionReply } from "../../../contracts/inventory";
import { createStillList } from "../../../lib/dom/at-work";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { meterHtml, percentOf } from "../../../lib/screen/look/figures";
import { emptyHtml, noticeHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";
import type { Inventory, Part } from "../context";
import { countsHtml, createArchive, lossesText, signatureHtml } from "./archive";
import { type Choice, checklistHtml, type Filter } from "./checklist";
import { createCounting } from "./counting";
import { createDrafts, type Draft, isOvertaken, markedAt } from "./drafts";
import { createPhotos } from "./photos";
import { hasSentPhoto, type Standing, standingOf, startOf } from "./standing";
import "./revision.css";

/**
 * Draws the current stock-take or the history into one element and turns what the person does
 * there into drafts and commands. The picture is worked out from the read, the outbox writes, the
 * drafts and the two choices, so a handler changes one of these and a repaint shows it. A count
 * that differs goes from judge, which opens the editor, through edit at each input, to save, which
 * checks it and hands it to counting. An "ok" is sent without an editor.
 */
const NOTHING_LAID_OVER = { isSaving: false, isProposed: false, problem: "", isOvertaken: false };
/**
 * Digits alone: "12" and "007" pass, while "-1", "1.5" and an empty text do not.
 */
const WHOLE = /^\d+$/;

export function createRevision(inventory: Inventory): Part[] {
  const { host, view, revision: read } = inventory;
  const { inbAudit } = findElements({ inbAudit: "element" });
  const drafts = createDrafts(host);
  // Shares the drafts, because counting drops one when its mark is taken and refuses to finish
  // while others are open.
  const counting = createCounting(inventory, drafts);
  const photos = createPhotos(inventory);
  // The count and the history have a choice each, so a search in one does not narrow the other.
  // Both objects are changed in place, never replaced, because the functions below hold on to
  // them.
  const choice: Choice = { filter: "unchecked", query: "" };
  const archived: Choice = { filter: "all", query: "" };
  // Handed on by openHtml alone: only in an open stock-take can a mark move a line out of the
  // filter while somebody works on it.
  const still = createStillList<InventoryRevisionLine>(inbAudit, ({ id }) => `${id}`, inventory.repaint);

  // archived is read at each call, so a changed filter or search takes effect at the next drawing.
  // Past lines have no drafts, refusals or saving state laid over them.
  const archive = createArchive(inventory, (revision) =>
    checklistHtml({ ...archived, inventory, revision, factsOf: () => NOTHING_LAID_OVER }),
  );
  const shownChoice = () => (view.mode === "history" ? archived : choice);

  const refreshHtml = () => html`<div class="toolbar inv-revision-tools">
    ${buttonHtml({ label: "Фото ревизии", icon: "camera", kind: "quiet", isSmall: true, marks: { "data-inb-audit-photos": true } })}
    ${iconButtonHtml({ label: "Обновить ревизию", icon: "refresh-cw", kind: "quiet", isSmall: true, marks: { "data-inva-refresh": true } })}
  </div>`;

  function headHtml(title: HtmlValue, note: HtmlValue, rest: HtmlValue = ""): Html {
    return html`<section class="panel inv-revision-head" data-key="head"><div><h2 class="title">${title}</h2><p class="note">${note}</p></div>${rest}${refreshHtml()}</section>`;
  }

  function invitationHtml(data: RevisionReply): Html {
    const sent = startOf(inventory.writes(), data);
    // This panel is drawn only while the read has no revision. A confirmed start therefore still
    // counts as waiting, and the button stays disabled until the read catches up.
    const isWaiting = sent?.state === "waiting" || sent?.state === "confirmed";
    const isStarting = counting.isStarting() || isWaiting;
    const start = buttonHtml({
      label: isStarting ? "Создаём ревизию…" : "Начать ревизию",
      icon: "clipboard-check",
      kind: "main",
      marks: { "data-inva-start": true, disabled: isStarting },
    });
    const waits = isWaiting && "Начало ревизии сохранено на устройстве · ожидает сервера";
    const refused = sent?.state === "refused" && sent.message;
    // Missing rows mean an empty stock only after the stock has been read. If a start has been
    // sent, the usual panel stays, so that its wait or refusal remains visible.
    if (!sent && inventory.stock.data && !inventory.rows().length) {
      const add = buttonHtml({
        label: "Добавить позицию",
        icon: "plus",
        kind: "main",
        marks: { "data-inb-add": true },
      });
      const text = "Считать пока нечего. Добавь технику и расходники, потом начинай ревизию.";
      return html`<section class="panel" data-key="invitation">${emptyHtml({ icon: "package", title: "Склад пуст", text, action: inventory.mayAdd() && add })}</section>`;
    }
    return html`<section class="panel" data-key="invitation">
      <div class="inv-revision-corner">${refreshHtml()}</div>
      ${emptyHtml({
        icon: "clipboard-check",
        title: dotted(["Ревизия", monthLabelRu(data.month)]),
        text: "Сверь наличие техники и расходников. Сохранённые отметки будут видны всей команде города.",
        action: html`${inventory.mayWrite() && start}${waits && html`<p class="note" role="status">${waits}</p>`}${refused && html`<p class="tone-bad" role="alert">${refused}</p>`}`,
      })}
    </section>`;
  }

  // Shares choice with the open count, whose filter may still be "unchecked" when the stock-take
  // closes; checklistHtml then shows all lines. There is no foot, as nothing is left to finish.
  function doneHtml(revision: InventoryRevision): Html {
    const { month, counts, losses_minor: losses } = revision;
    return html`${headHtml(
      "Ревизия завершена",
      dotted([monthLabelRu(month), signatureHtml(revision)]),
      html`${countsHtml(counts)}${losses !== null && losses > 0 && html`<b class="tone-bad inv-losses">${lossesText(inventory, losses)}</b>`}`,
    )}
      ${noticeHtml({ text: "Сохранённый результат. Остатки не изменяются при просмотре." })}
      ${checklistHtml({ ...choice, inventory, revision, factsOf: () => NOTHING_LAID_OVER })}`;
  }

  /** How far the count is, and what holds back its finish. */
  function progressOf({ lines }: InventoryRevision, standing: Standing) {
    const { total, checked } = standing.counts;
    const pending = lines.filter(({ id }) => counting.isSaving(id)).length;
    // A line counts once, even with both a refusal in the outbox and a problem noted by counting.
    const errors = lines.filter(({ id }) => standing.refusals.has(id) || counting.problemOf(id)).length;
    const isSyncing = read.status.loading === "load";
    const [open, remaining] = [drafts.all().size, total - checked];
    const isFinishing = counting.isFinishing() || standing.isFinishing;
    // With 12 of 12 checked and one draft open, remaining is 0 but open is 1, so it is not ready.
    // This only enables the button: finish makes its own checks again when pressed.
    const isReady = !remaining && !pending && !open && !errors && !isSyncing && !isFinishing;
    return { total, checked, pending, errors, isSyncing, open, remaining, isFinishing, isReady };
  }

  type Progress = ReturnType<typeof progressOf>;

  function statusHtml({ pending, isSyncing, open, errors, isReady }: Progress): Html {
    // A fact that does not apply is false and is filtered out, so the general sentence appears
    // only when none is left.
    const facts = [
      pending > 0 && `Сохраняем ${pending}`,
      isSyncing && "Сверяем подтверждённые отметки…",
      open > 0 && `Черновиков ${open}`,
      errors > 0 && `Не сохранено ${errors}`,
    ].filter(Boolean);
    return dotted(facts.length ? facts : [isReady ? "Все отметки сохранены" : "Отметь наличие каждой позиции"]);
  }

  // The first match wins: what has to be waited for comes before what the person has to do. With 9
  // of 12 checked and a draft open, the label asks to save the marks and does not mention the 3
  // remaining.
  function finishLabel({ isFinishing, pending, isSyncing, open, errors, remaining }: Progress): string {
    if (isFinishing) return "Завершаем…";
    if (pending) return "Ждём сохранения…";
    if (isSyncing) return "Сверяем отметки…";
    if (open || errors) return "Сохрани отметки";
    return remaining ? `Проверить ещё ${remaining}` : "Завершить ревизию";
  }

  // The label changes as soon as the finish is being sent, because progress covers that too. The
  // note about a stored proposal goes by the standing alone, so it appears only once the outbox
  // has the finish.
  function finishHtml(progress: Progress, { isFinishing, finishRefusal }: Standing): Html {
    const { total, checked, open, isReady } = progress;
    const unsaved = open > 0 && `${open} ${pluralize(open, "черновик", "черновика", "черновиков")}`;
    const label = finishLabel(progress);
    return html`<div class="inv-finish">
      <div><b>${dotted([`${checked} из ${total} сохранено`, unsaved].filter(Boolean))}</b>
        ${isFinishing && html`<p class="note" role="status">Завершение сохранено как предложение · остатки ждут сервера</p>`}
        ${finishRefusal && html`<p class="tone-bad" role="alert">${finishRefusal.message}</p>`}</div>
      ${buttonHtml({ label, kind: "main", marks: { "data-inva-finish": true, disabled: !isReady } })}
    </div>`;
  }

  function openHtml(revision: InventoryRevision): Html {
    const standing = standingOf(revision, inventory.writes());
    const progress = progressOf(revision, standing);
    const { total, checked, isReady } = progress;
    // A revision without lines gets a maximum of 1, which keeps the range of the progress bar from
    // being empty.
    const share = { "aria-valuenow": checked, "aria-valuemax": total || 1 };
    // A refusal's message goes before a problem noted by counting. With a draft, being overtaken
    // depends on the typed values as well. Without one, as for a refused "ok", it depends only on
    // whether the line has been marked at another time than the one the refused mark was made on.
    const factsOf = (line: InventoryRevisionLine) => {
      const [draft, refusal] = [draftOf(line, standing), standing.refusals.get(line.id)];
      return {
        draft,
        isSaving: counting.isSaving(line.id),
        isProposed: standing.proposals.has(line.id),
        problem: refusal?.message ?? counting.problemOf(line.id),
        isOvertaken: draft ? isOvertaken(draft, line) : refusal !== undefined && refusal.madeOn !== markedAt(line),
      };
    };
    return html`${headHtml(
      "Проверка оборудования",
      dotted([monthLabelRu(revision.month), "сохранено на сервере"]),
      html`<strong class="figure">${checked} / ${total}</strong>`,
    )}
      <div class="inv-progress" data-key="progress">
        <div role="progressbar" aria-label="Сохранённые отметки" aria-valuemin="0" aria-valuenow="${share["aria-valuenow"]}" aria-valuemax="${share["aria-valuemax"]}" title="${Math.round(percentOf(checked, total))}%">${meterHtml({ value: checked, of: total, tone: isReady ? "good" : "info" })}</div>
        <p class="note" role="status">${statusHtml(progress)}</p>
      </div>
      ${checklistHtml({ ...choice, still, inventory, revision, factsOf, foot: inventory.mayWrite() && finishHtml(progress, standing) })}`;
  }

  function contentHtml(): Html {
    const { data, status } = read;
    // With no revision read, the note appears only if the read failed and the stock is there.
    // Otherwise the element stays empty.
    if (!data)
      return html`${status.failure && inventory.stock.data && html`<p class="note">Склад доступен, но отметки ревизии сейчас не показаны.</p>`}`;
    // Decided before audit is looked at, so the history can be seen in a month that has no
    // stock-take yet.
    if (view.mode === "history") return archive.html(data.history, refreshHtml());
    const { audit } = data;
    if (!audit) return invitationHtml(data);
    return audit.status === "done" ? doneHtml(audit) : openHtml(audit);
  }

  /** A refused count opens its editor again: what was typed must not go with the command. */
  function draftOf(line: InventoryRevisionLine, { refusals }: Standing): Draft | undefined {
    const { mark, madeOn } = refusals.get(line.id) ?? {};
    const typed = drafts.all().get(line.id);
    // What was typed here goes before what the refused command carried. A refused "ok" opens no
    // editor, since it holds no count to correct.
    if (typed || !mark || (mark.verdict !== "diff" && mark.verdict !== "missing")) return typed;
    const { verdict: mode, actual, comment } = mark;
    // The mark now on the line counts as already warned of, so mayReplace does not stop the next
    // save. The first edit stores this draft with that value, and a mark made after it is warned
    // of again.
    return { mode, qty: String(actual), comment, openedOn: madeOn ?? "", warnedOf: markedAt(line) };
  }

  function openDraft(line: InventoryRevisionLine): Draft | undefined {
    const { audit } = read.data ?? {};
    return audit ? draftOf(line, standingOf(audit, inventory.writes())) : undefined;
  }

  // The drafts change over first, otherwise the content would be drawn with those of the previous
  // city or stock-take. News comes last, when the lines it speaks of are in place.
  function paint(): void {
    drafts.belongTo(read.data?.audit);
    patch(inbAudit, contentHtml());
    counting.tellNews();
  }

  function lineOf(control: Element): InventoryRevisionLine | undefined {
    // A control outside any line gives NaN, which equals no id, so the result is undefined. A
    // finished stock-take gives undefined too, which keeps the line handlers from changing it.
    const id = Number(control.closest<HTMLElement>("[data-inva-line]")?.dataset.invaLine);
    const { audit } = read.data ?? {};
    return audit?.status === "open" ? audit.lines.find((line) => line.id === id) : undefined;
  }

  const fieldOf = (line: InventoryRevisionLine, name: "qty" | "comment") =>
    inbAudit.querySelector<HTMLInputElement>(`[data-inva-${name}="${line.id}"]`);

  function edit(line: InventoryRevisionLine, change: Partial<Draft>): void {
    // openedOn is taken when the editor opens and stays through later edits. isOvertaken compares
    // it with the line's present mark to notice a colleague.
    const blank: Draft = {
      mode: "diff",
      qty: line.qty_actual === null ? "" : String(line.qty_actual),
      comment: line.comment,
      openedOn: markedAt(line),
    };
    // What is already open, or came back with a refusal, is the base, and change lies on top: a
    // new comment leaves a typed "3" as it is. drafts.set also stores the result on the device.
    drafts.set(line.id, { ...(openDraft(line) ?? blank), ...change });
  }

  /** A colleague's mark is replaced only by whoever has been told of it. */
  function mayReplace(line: InventoryRevisionLine, draft = openDraft(line)): boolean {
    // Without a draft there is no typed count to compare, as when "ok" is pressed on a line whose
    // editor is closed.
    const isKnown = !draft || !isOvertaken(draft, line) || draft.warnedOf === markedAt(line);
    if (isKnown) return true;
    // The time of the mark is remembered, so the next save passes. Warned of a mark made at 10:05,
    // the person may replace it; if another follows at 10:07, the warning comes again.
    edit(line, { warnedOf: markedAt(line) });
    host.toast("Эту позицию уже отметил коллега. Проверь его отметку и сохрани ещё раз", "error");
    return false;
  }

  // Draft and refusal both have to go, because draftOf would open the editor again from a refusal
  // left behind. The first repaint shows the dropped draft at once, the second follows the wait
  // for the outbox.
  async function giveUp(line: InventoryRevisionLine): Promise<void> {
    drafts.drop(line.id);
    inventory.repaint();
    await counting.forget(line.id);
    inventory.repaint();
  }

  async function judge(line: InventoryRevisionLine, verdict: string): Promise<void> {
    if (verdict === "ok") {
      // Only a line that is not yet "ok" is sent, with its present comment. Its draft, if there is
      // one, is dropped by check when the mark is taken.
      if (line.verdict !== "ok") {
        if (mayReplace(line)) await counting.check(line, { verdict, comment: line.comment });
        return;
      }
      // A refused mark would go on holding back the finish, although the line is as it should be.
      await giveUp(line);
      return host.toast("Позиция уже сохранена как «На месте»", "success");
    }
    const mode = verdict === "missing" ? "missing" : "diff";
    // "missing" fixes the quantity at "0". Changing from there to "diff" keeps that "0" in the
    // field until something else is typed.
    edit(line, { mode, ...(mode === "missing" && { qty: "0" }) });
    inventory.repaint();
    // Looked up after the repaint, since the field belongs to the editor that was just opened.
    fieldOf(line, mode === "missing" ? "comment" : "qty")?.select();
  }

  function save(line: InventoryRevisionLine): unknown {
    const draft = openDraft(line);
    if (!draft) return;
    const { mode } = draft;
    const comment = draft.comment.trim();
    // The second test turns away numbers too long to be held exactly: 9007199254740993 is all
    // digits, but Number rounds it to a neighbour.
    const isWhole = WHOLE.test(draft.qty.trim()) && Number.isSafeInteger(Number(draft.qty));
    if (mode === "diff" && !isWhole) {
      host.toast("Факт — целое число, ноль или больше");
      return fieldOf(line, "qty")?.focus();
    }
    const actual = mode === "missing" ? 0 : Number(draft.qty);
    // A photo that has been sent but is not yet counted in the read is enough as well.
    const hasPhoto = line.photo_count > 0 || hasSentPhoto(inventory.writes(), line.id);
    // With 5 expected, a count of 3 needs a comment or a photo, and so does "missing", which
    // counts as 0. A count of 5 or 6 needs neither.
    if (actual < line.qty_expected && !comment && !hasPhoto) {
      host.toast("При недостаче укажи причину или прикрепи фото", "error");
      return fieldOf(line, "comment")?.focus();
    }
    // Asked last, so that the warning about a colleague comes only for a count that could
    // otherwise be saved.
    return mayReplace(line, draft) && counting.check(line, { verdict: mode, actual, comment });
  }

  // The line is looked up when the event comes, not when the handler is bound, so act gets its
  // values from the latest read. If the line is gone, nothing happens.
  function onLine(act: (line: InventoryRevisionLine, value: string, control: HTMLElement) => unknown) {
    return (value: string, control: HTMLElement) => {
      const line = lineOf(control);
      return line && act(line, value, control);
    };
  }

  function showPicture(control: HTMLElement): void {
    const picture = control.querySelector("img");
    if (picture) globals.openMediaLightbox(picture.dataset.invaFullSrc ?? picture.src, picture.alt);
  }

  function openPhotos(lineId: string): void {
    // In the history the line comes from the revision the archive shows, and its photos are opened
    // for reading only.
    const isArchived = view.mode === "history";
    const revision = isArchived ? archive.shown() : read.data?.audit;
    const line = revision?.lines.find(({ id }) => String(id) === lineId);
    if (revision && line) photos.open({ revision, line, isReadOnly: isArchived });
  }

  bindActions(host, inbAudit, {
    click: {
      "inva-refresh": () => inventory.reload(),
      "inva-start": counting.start,
      "inva-finish": counting.finish,
      "inva-filter": (filter) => {
        shownChoice().filter = filter as Filter;
        inventory.repaint();
      },
      "inva-history-open": (id) => {
        // A past stock-take opens with all its lines. A search left from the one viewed before
        // could hide them.
        Object.assign(archived, { filter: "all", query: "" });
        archive.open(Number(id));
      },
      "inva-history-back": () => archive.open(),
      "inva-model-view": (_, control) => showPicture(control),
      "inva-verdict": onLine(judge),
      "inva-diff-save": onLine(save),
      "inva-diff-cancel": onLine(giveUp),
      "inva-take": onLine(giveUp),
      "inva-photo": openPhotos,
      "inb-audit-photos": () => photos.open(undefined, read.data?.month),
    },
    input: {
      "inva-search": (_, { value }) => {
        shownChoice().query = value;
        inventory.repaint();
      },
      "inva-qty": onLine((line, _, field) => edit(line, { qty: (field as HTMLInputElement).value })),
      "inva-comment": onLine((line, _, field) => edit(line, { comment: (field as HTMLInputElement).value })),
    },
  });

  // Enter in the quantity or comment field saves the line as the button does. The listener is tied
  // to host.signal and goes when that is aborted.
  inbAudit.addEventListener(
    "keydown",
    (event) => {
      const { target, key } = event;
      if (
        key !== "Enter" ||
        !(target instanceof HTMLElement) ||
        !target.matches("[data-inva-qty], [data-inva-comment]")
      )
        return;
      // Prevented before the line is looked up, so the browser's own reaction to Enter is held
      // back even if the line is gone.
      event.preventDefault();
      const line = lineOf(target);
      if (line) save(line);
    },
    { signal: host.signal },
  );

  return [
    {
      in: "audit|history",
      paint,
      reset() {
        // Only the choice is put back. The drafts stay, and belongTo changes them over when
        // another stock-take is painted.
        Object.assign(choice, { filter: "unchecked", query: "" });
        archive.reset();
      },
    },
    photos.part,
  ];
}
