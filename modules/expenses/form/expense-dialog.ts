// One dialog for both kinds of expense, for a new one and for the correction of a rejected one.
import type { ExpenseFields, ExpenseRecord } from "../../../contracts/expenses";
import type { Host } from "../../../contracts/host";
import { dotted } from "../../../lib/dom/dotted";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paint, paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { offeredDate } from "../../../lib/domain/calendar";
import { cityDot, cityFacts } from "../../../lib/domain/city";
import { cityOperationalDateIso } from "../../../lib/domain/dates";
import { EXPENSE_FIELDS, enteredOf, expenseKindOf } from "../../../lib/domain/expenses";
import { globals } from "../../../lib/globals";
import { newClientKey } from "../../../lib/net/client-key";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { bindFileIntake } from "../../../lib/screen/files/intake";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { fieldOf } from "../../../lib/screen/form-fields";
import { currencySign } from "../../../lib/screen/money-field";
import { isFailed, refusal } from "../../../lib/screen/outcome";
import { askBeforeUnload } from "../../../lib/screen/unload";
import { expenseCategoryOptionsHtml, loadExpenseCategories, offeredCategory } from "../categories/catalogue";
import { RECEIPT_TYPES } from "../files/limits";
import { prepareExpenseFile } from "../files/prepare";
import { withProblems } from "../files/summaries";
import type { ExpenseUploader } from "../files/upload";
import type { SharedFileDownload } from "../inbox/staged";
import { onScreen } from "../on-screen";
import { createRecognition } from "../recognition/recognize";
import {
  type CityBook,
  type Draft,
  hasFreshFiles,
  mayHaveArrived,
  namedCity,
  readExpenseFields,
  rebased,
} from "./draft";
import { readBook } from "./entry-write";
import { createHiringFields } from "./hiring-fields";
import { createKeptFiles } from "./kept-files";
import { createSentCreations } from "./sent-creation";
import { stagedHtml, stageFiles } from "./staged";
import { createSubmit, type SubmitView } from "./submit";

const EYEBROWS = {
  expense: { added: "Расход", corrected: "Отклонённый расход" },
  ad: { added: "Расход Ад", corrected: "Отклонённый Расход Ад" },
};
/**
 * Shown when a form opens with a restored expense. The promise holds because the draft takes over
 * the lost attempt's client key, so another press repeats that attempt.
 */
const UNCONFIRMED = "Сохранение этого расхода не подтверждено. Сохрани ещё раз — второй записи не появится";
const NEXT_WAITS = "Не подтверждён и ещё один расход: с ним откроется следующая форма";
const RECALLED = "Вернулись чеки, которые не были отправлены. Проверь остальные поля";
const TITLES = { expense: "Добавить расход", ad: "Добавить Расход Ад" };

/**
 * The slot of an unsaved new expense, one for each city and kind. keptAs stores under this key and
 * hasLeft asks by it, so both must build it here.
 */
const newIn = ({ city, kind }: CityBook) => `new:${city}:${kind}`;

/** It began with what an earlier form had left, and that is still unsaved. */
const isRestored = ({ hasWritten, restored }: Draft) => !hasWritten && restored !== undefined;

/**
 * One form serves one draft after another. `dialog.subject` is the draft in the form now, while a
 * draft whose form was closed during a submit lives on inside `send` until its outcome is known.
 * Code that runs after an await therefore compares its own draft with `dialog.subject` before it
 * touches the screen.
 */
export function createExpenseDialog(host: Host, uploader: ExpenseUploader) {
  const elements = findElements({
    expenseDialog: "dialog",
    expenseForm: "form",
    expenseDialogKind: "element",
    expenseDialogTitle: "element",
    expenseCurrency: "element",
    expenseHiringFields: "fieldset",
    expenseCameraInput: "input",
    expenseStaged: "element",
    expenseSubmitLabel: "element",
  });
  const { expenseForm: form, expenseCameraInput: camera } = elements;
  const category = fieldOf(form, "category");
  const hiringFields = createHiringFields(host, form, elements.expenseHiringFields);
  // `dialog` is declared further down, so it is reached through a function. Reading it directly
  // here would throw.
  const recognition = createRecognition(host, form, () => dialog.subject);
  const creations = createSentCreations(host);
  const keptFiles = createKeptFiles(host);
  const submitExpense = createSubmit(host, uploader, creations);
  // From a picked file to its prepared copy, used to draw the list. `draft.files` keeps the files
  // as picked, and the weak keys let a removed file go together with its copy.
  const preparedCopies = new WeakMap<File, File>();
  /** By record, the corrections that failed after their form was closed. Its next form begins with them. */
  const lostCorrections = new Map<string, Draft>();
  let submitLabel = "";
  // A count and not a flag: a closed form may still be sending while the next one is sent too.
  let submitsUnderWay = 0;
  // The draft that `leave` has yet to release when its form closes or another one opens.
  let opened: Draft | undefined;

  const dialog = createFormDialog(host, elements.expenseDialog, {
    fill,
    read: readExpenseFields,
    async send(values, draft: Draft) {
      // Taken before the submit, which may itself put an id into the draft, for a rejected twin or
      // a record just made. Afterwards this still tells whether the press began as a correction.
      const { editId } = draft;
      submitsUnderWay++;
      draft.isSending = true;
      // Reading the book or a question closed without an answer may throw. As a refusal, the error
      // still passes through the bookkeeping below.
      const outcome = await submitExpense(draft, values, viewOf(draft)).catch((error) =>
        refusal(errorMessage(error, "Ошибка")),
      );
      submitsUnderWay--;
      draft.isSending = false;
      if (dialog.subject === draft) {
        keepFiles(draft);
        return outcome;
      }
      // Closing the form called `leave` while `isSending` was set, and it did nothing then. The
      // flag is down by now, so this call does the work.
      leave(draft);
      // Nothing has to be offered again if the person declined, if the write went through, or if
      // the record has an id and something of this opening may have reached it.
      if (!outcome || !isFailed(outcome) || (draft.editId && mayHaveArrived(draft))) return outcome;
      // Its form was closed in good faith, and a mere «Нет сети» would name nothing that is missing now.
      if (editId) lostCorrections.set(editId, { ...draft, restored: values });
      else {
        // A rejected twin that was to be corrected instead is asked about again.
        draft.editId = "";
        // The next new form for this city and kind gets these values through `takeLost`.
        creations.offerAgain(draft, values);
        // `leave` has just dropped these files, so they are kept anew. It works only after the id
        // was emptied, since `keepFiles` passes over a draft that has one.
        keepFiles(draft);
      }
      const sum = sumIn(draft, values);
      const said =
        outcome.kind === "unanswered"
          ? `Сохранение расхода на ${sum} не подтверждено.`
          : `Расход на ${sum} не сохранён.`;
      return { ...outcome, message: `${said} ${outcome.message}` };
    },
    // Reads the record again after a failed correction. With its current state as `shown`, each
    // field that differs from it counts as the person's change: if the comment is now "b" and the
    // form says "a", the next press sends "a".
    async present({ status }, draft) {
      if (!draft.editId) return undefined;
      const record = (await readBook(host, draft)).find(({ id }) => id === draft.editId);
      if (!record || status === 404) return "gone";
      // What is typed stands in the fields.
      return { subject: Object.assign(draft, { shown: enteredOf(record), restored: undefined }) };
    },
    closed: () => leave(opened),
    onSending: () => paintText(elements.expenseSubmitLabel, submitLabel),
    // A restored expense is guarded even when nobody has touched the form, because it is still
    // unsaved. Refused files don't count, as the person was told of them.
    guard: (): boolean => Boolean(dialog.subject && (hasFreshFiles(dialog.subject) || isRestored(dialog.subject))),
    // To take the receipt's photo a phone may end the page.
    keptAs: (draft: Draft) => draft.editId || newIn(draft),
    closesWhileSending: true,
  });

  function sumIn(draft: Draft, { amount }: ExpenseFields): string {
    const city = namedCity(host.state, draft);
    return globals.formatCityMoney(amount, draft.city) + (city && ` (${city})`);
  }

  /** Nobody can press again for it, so the outbox sends the files of an expense that may have been saved. */
  function leave(draft: Draft | undefined): void {
    // While a submit runs, its files are still needed. `send` calls again once it is through.
    if (!draft || draft.isSending) return;
    if (opened === draft) opened = undefined;
    creations.settle(draft);
    keptFiles.drop(draft.files);
    void uploader.letGo(draft.files, "handOver");
  }

  // Only for a new expense, and not during a submit; `send` calls this again afterwards if the
  // expense still has no id.
  function keepFiles(draft: Draft): void {
    if (!draft.editId && !draft.isSending) keptFiles.keep(draft);
  }

  // What one press may see and do of the form. It is bound to its draft, so after another form has
  // opened it no longer repaints or adopts anything there.
  function viewOf(draft: Draft): SubmitView {
    const typed = () => JSON.stringify([...new FormData(form).values()]);
    const pressed = typed();
    let { files } = draft;
    const isShown = () => dialog.subject === draft;
    return {
      isShown,
      // Both the typed values and the file list must be those of the press. The list is compared
      // by identity, so `draft.files` has to be replaced and never changed in place.
      isUnchanged: () => isShown() && typed() === pressed && draft.files === files,
      handedOver: keptFiles.handOver,
      adopt: () => isShown() && dialog.adopt(draft),
      showUploading: () => paintText(elements.expenseSubmitLabel, "Загружаю чеки…"),
      // `left` becomes the draft's whole list. Pressed with [a, b] and given [b], the form still
      // counts as unchanged, since the remembered list moves along. Had c been picked meanwhile,
      // the lists would differ already and the remembered one would stay.
      showFiles(left) {
        // What was attached or taken out since the press stays a change.
        if (draft.files === files) files = left;
        // Must follow the comparison above, which needs the list as it was until now.
        draft.files = left;
        if (isShown()) renderExpenseStaged();
      },
      // Once noted as refused, these files no longer make the guard or the page's unload question
      // speak up.
      savedWithout(refused) {
        draft.refusedFiles = refused;
        dialog.markClean();
      },
      close: dialog.close,
    };
  }

  function renderExpenseStaged(): void {
    const files = dialog.subject?.files ?? [];
    // Shows the original until its copy is ready. The order stays that of `draft.files`, because
    // `unstage` gets a position in it.
    patch(elements.expenseStaged, stagedHtml(files.map((file) => preparedCopies.get(file) ?? file)));
    recognition.syncButton();
  }

  function setFiles(files: readonly File[]): void {
    const draft = dialog.subject;
    if (draft) {
      draft.files = files;
      keepFiles(draft);
    }
    renderExpenseStaged();
  }

  /** Answers why some were left out. */
  function stageExpenseFiles(added: readonly File[]): string[] {
    const { files, problems } = stageFiles(dialog.subject?.files ?? [], added);
    setFiles(files);
    for (const file of files) {
      // `set` returns the map, which is truthy, so each finished copy redraws the list. A file
      // removed meanwhile does not come back, as drawing starts from the draft's files.
      void prepareExpenseFile(file).then((copy) => preparedCopies.set(file, copy) && renderExpenseStaged());
    }
    return problems;
  }

  /** After a lost answer it also waits in the outbox. */
  function unstage(index: number): void {
    const files = dialog.subject?.files ?? [];
    // Goes by position, so equal files elsewhere in the list stay.
    setFiles(files.filter((_, place) => place !== index));
    const removed = files[index];
    // A position outside the list has removed nothing, and there is nothing to take back.
    if (!removed) return;
    keptFiles.drop([removed]);
    void uploader.takeBack(removed);
  }

  function takeFiles(files: readonly File[]): void {
    const problems = stageExpenseFiles(files);
    if (problems.length) host.toast(problems.join(" · "), "error");
  }

  function offerCategories(draft: Draft, selected: string): void {
    paint(category, expenseCategoryOptionsHtml(selected, { placeholder: true }));
    // Comes after the options are painted, so that the value finds its option. A category that the
    // catalogue does not offer stays under its own name.
    category.value = offeredCategory(selected) ?? selected.trim();
    // Setting a value from code fires no change event, so the hiring fields are brought in line by
    // hand.
    hiringFields.sync(draft.kind);
  }

  function fill(draft: Draft): void {
    // What was left unsaved goes before the record as shown. With neither, the form starts empty.
    const { editId, shown, restored: first = shown } = draft;
    for (const name of EXPENSE_FIELDS) fieldOf(form, name).value = String(first?.[name] ?? "");
    // Only for a form that starts empty; a restored expense keeps its own date.
    if (!first) fieldOf(form, "date").value = draft.offeredDate;
    hiringFields.fill(draft.city, first?.hiringSourceCode ?? "", first?.hiringCampaign ?? "");
    // An empty category of an earlier expense stays empty, since `??` gives way only to null and
    // undefined.
    offerCategories(draft, first?.category ?? offeredCategory("Прочее") ?? "");
    paintText(elements.expenseCurrency, currencySign(cityFacts(host.state.cities, draft.city).currency));
    const city = namedCity(host.state, draft);
    const kind = EYEBROWS[draft.kind][editId ? "corrected" : "added"];
    paint(
      elements.expenseDialogKind,
      dotted([kind, city && html`${cityDot(draft.city)} ${typed(city)}`].filter(Boolean)),
    );
    paintText(elements.expenseDialogTitle, editId ? "Исправить и отправить повторно" : TITLES[draft.kind]);
    renderExpenseStaged();
  }

  /** Opened from another screen, the dialog may be the first to need the catalogue. */
  async function renewCategories(draft: Draft): Promise<void> {
    await loadExpenseCategories(host);
    // During the load the form may have been closed, opened for another draft or sent.
    if (dialog.subject !== draft || dialog.isSending()) return;
    // Asked before the field is rewritten; otherwise the renewal itself would pass for the
    // person's change.
    const wasClean = !dialog.isDirty();
    // A correction keeps its category even if it is no longer offered. A new expense falls back to
    // the placeholder.
    offerCategories(draft, draft.editId ? category.value : (offeredCategory(category.value) ?? ""));
    if (wasClean) dialog.markClean();
  }

  /** What stood in this form when the phone ended the page. */
  function takeRecalled(draft: Draft, files: readonly File[]): boolean {
    // False means that the files were not taken into this form.
    if (dialog.subject !== draft || draft.isSending) return false;
    const problems = stageExpenseFiles(files);
    host.toast(...withProblems([draft.restored ? UNCONFIRMED : RECALLED, "warn"], problems));
    return true;
  }

  function openIn({ city, kind }: CityBook, item?: ExpenseRecord): Draft {
    const book = { city, kind };
    const { timezone } = cityFacts(host.state.cities, city);
    // Brings back the key, the values, the files and the unanswered attempts together. The equal
    // expenses already confirmed come from the last attempt, so nobody is asked about them twice.
    const lost = item ? undefined : creations.takeLost(book);
    const correction = item && lostCorrections.get(item.id);
    const fresh: Draft = {
      ...book,
      clientKey: lost?.clientKey ?? newClientKey(),
      offeredDate: offeredDate(onScreen.month(), cityOperationalDateIso(timezone)),
      editId: item?.id ?? "",
      shown: item && enteredOf(item),
      restored: lost?.values,
      unanswered: lost?.unanswered ?? [],
      beside: lost?.unanswered.at(-1)?.beside ?? [],
      files: lost?.files ?? [],
      restoredFiles: lost?.restoredFiles ?? [],
      stagedIds: lost?.stagedIds ?? new Map(),
    };
    // Say the person typed 80 over 100 and a colleague has since changed the comment from "a" to
    // "b". The form then begins with 80 and "b", and only the amount counts as a change.
    const draft = item && correction ? rebased(correction, item) : fresh;
    lostCorrections.delete(draft.editId);
    submitLabel = item ? "Отправить повторно" : "Сохранить";
    // Before `opened` moves on, or the new draft would be released instead of the previous one.
    leave(opened);
    opened = draft;
    dialog.open(draft);
    if (draft.restored) host.toast(UNCONFIRMED, "warn");
    if (lost?.hasNext) host.toast(NEXT_WAITS, "warn");
    void renewCategories(draft);
    // Corrections are passed over, as their files are not kept either.
    if (!item) void keptFiles.recall(draft, (files) => takeRecalled(draft, files));
    return draft;
  }

  const openExpenseDialog = (kind?: string) => openIn({ city: host.city.code(), kind: expenseKindOf(kind) });

  // The record is its own book: the form opens for the record's city and kind, whatever city is in
  // view.
  const correctExpense = (item: ExpenseRecord) => openIn(item, item);

  const hasLeft = async (book: CityBook) =>
    creations.hasLost(book) || (await dialog.hasLeft(newIn(book))) || keptFiles.hasLeft(book);

  /** Whoever finds an empty form for another city types once more what the last one has left. */
  async function openWhereLeft(asked?: string, cityInView = host.city.code()): Promise<Draft> {
    const kind = expenseKindOf(asked);
    // The city in view comes first, so it wins when several have something left.
    const cities = [cityInView, ...host.state.cities.map(({ code }) => code)];
    const areLeft = await Promise.all(cities.map((city) => hasLeft({ city, kind })));
    // For [false, false, true] this opens the third city. With no true, `indexOf` gives -1, the
    // lookup undefined, and the city in view is taken.
    return openIn({ city: cities[areLeft.indexOf(true)] ?? cityInView, kind });
  }

  function shareFilesToExpense(downloaded: readonly SharedFileDownload[], kind: string, missed: string[]): void {
    const draft = openExpenseDialog(kind);
    // Keyed by the File object itself, so the same objects have to be staged below.
    for (const { file, stagedId } of downloaded) draft.stagedIds.set(file, stagedId);
    const problems = stageExpenseFiles(downloaded.map(({ file }) => file));
    // Counts all files of the draft, including those it has brought back from a lost attempt.
    const text = draft.files.length > 1 ? "Файлы прикреплены — заполни расход" : "Файл прикреплён — заполни расход";
    host.toast(...withProblems([draft.files.length ? text : "", "info"], [...missed, ...problems]));
  }

  const intake = bindFileIntake(host, elements.expenseDialog, { limits: RECEIPT_TYPES, take: takeFiles });
  bindActions(host, form, {
    click: {
      "exp-attach": () => intake.choose(),
      "exp-camera": () => camera.click(),
      "exp-recognize": recognition.recognizeStagedReceipt,
      "exp-unstage": (index) => unstage(Number(index)),
    },
    change: {
      "exp-category": () => dialog.subject && hiringFields.sync(dialog.subject.kind),
      "exp-photo"() {
        // Copied first, because clearing the input empties its list. Without the clearing, picking
        // the same photo again would fire no change event.
        const files = [...(camera.files ?? [])];
        camera.value = "";
        intake.offer(files);
      },
    },
  });

  // Submits of forms already closed count too, since leaving the page would cut them off.
  askBeforeUnload(host, () => submitsUnderWay > 0 || Boolean(dialog.subject && hasFreshFiles(dialog.subject)));

  return {
    openExpenseDialog,
    openWhereLeft,
    correctExpense,
    shareFilesToExpense,
    isSaving: () => submitsUnderWay > 0 || dialog.isSending(),
  };
}
