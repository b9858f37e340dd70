// Saved lessons and tests without a network. Nothing is judged here.
import type { AcademyTestRead } from "../../../contracts/academy";
import type { Host } from "../../../contracts/host";
import type { OfflineIdentity } from "../../../contracts/outbox";
import { defineEntry } from "../../../lib/define-entry";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { asNumber, errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { type ColdWorkspace, openColdWorkspace } from "../../../lib/screen/cold/workspace";
import { type FollowedWrite, followWrite } from "../../../lib/screen/follow";
import { DISCARD_QUESTION } from "../../../lib/screen/modal";
import type { LearnerState } from "../frame/state";
import { academyMediaControl, type CopyAction, loadCopyStore } from "../lessons/copies";
import { type Attempt, type DraftScope, draftScope, readDraft, saveDraft, testSignature } from "../tests/draft";
import { queueTest, WAITING_TEXT } from "../tests/queue";
import { createStepper } from "../tests/stepper";
import { acceptsGaps } from "../tests/unanswered";
import "../academy.css";
import "../lessons/lessons.css";
import "../tests/tests.css";
import { frameHtml, materialHtml, testHtml } from "./markup";
import { type SavedMaterial, savedMaterials } from "./saved";

declare global {
  interface Globals {
    /** False where no photographer is acting in their own cabinet. */
    openAcademyOffline?(): Promise<boolean | undefined>;
  }
}

const ID = "academyOfflineWorkspace";
const NOTHING_SAVED = "Материалы ещё не сохранены. Откройте нужные уроки и тесты с интернетом.";

/**
 * Tasks and followed writes hold on to this object, not to `open`, so a late result lands in the
 * test it belongs to even after another material has been picked.
 */
interface OpenTest {
  read: AcademyTestRead;
  signature: string;
  /** The key of a submission that waits for the server. */
  waiting?: string;
  message?: string;
  /** Until then the draft may be a newer one of another window. */
  isTouched?: boolean;
}

function study(host: Host, workspace: ColdWorkspace, materials: readonly SavedMaterial[], scope: DraftScope) {
  const { body, signal, say, isCurrent } = workspace;
  patch(body, frameHtml(materials));
  const picker = body.querySelector("select") as HTMLSelectElement;
  const content = body.querySelector("[data-study-content]") as HTMLElement;

  // The stepper holds this very object. `select` therefore fills it in place, and replacing it
  // would leave the stepper with the answers of an earlier test.
  const state: LearnerState = { tab: "path", view: "test" };
  const stepper = createStepper({ state }, changed);
  signal.addEventListener("abort", stepper.stopAdvance);
  let shown: SavedMaterial | undefined;
  let open: OpenTest | undefined;
  let isBusy = false;

  function paint(): void {
    // Saves and submissions can end after the workspace has closed, and must not draw then.
    if (!isCurrent()) return;
    if (open) {
      const { read, waiting, message } = open;
      const { testAnswers: answers = {}, testStep: step = 0 } = state;
      patch(content, testHtml({ read, answers, step, isBusy, isWaiting: Boolean(waiting), message }));
    } else if (shown) patch(content, materialHtml(shown));
  }

  async function save(): Promise<void> {
    if (!open?.isTouched) return;
    const { testAnswers: answers = {}, testStep: step = 0 } = state;
    // The answers come from the shared `state` and the id from `open`, so this has to run before
    // `select` changes either of them.
    await saveDraft({ testId: open.read.test.id, signature: open.signature, answers, step }, scope);
  }

  /** A test's own news stand beside its buttons: the status line is out of sight there. */
  function tell(test: OpenTest | undefined, text: string): void {
    // A test that is no longer open keeps the text in its own record, and the repaint shows the
    // open one without it.
    if (test) test.message = text;
    else if (isCurrent()) say(text);
    paint();
  }

  const complain = (error: unknown) => tell(open, errorMessage(error, "Ошибка"));

  function changed(): void {
    // The mark has to be set before `save`, which does nothing for an untouched test. An earlier
    // message goes, since it spoke of the answers before this change.
    if (open) Object.assign(open, { message: undefined, isTouched: true });
    save().catch(complain);
    paint();
  }

  async function openTest(read: AcademyTestRead): Promise<OpenTest & { draft?: Attempt }> {
    const signature = await testSignature(read);
    return { read, signature, draft: await readDraft(read, signature, scope) };
  }

  /** What was open is settled first; where that fails, it stays. */
  async function select(): Promise<void> {
    // The picker's value is an index into `materials`. With an empty list it finds nothing, and
    // the person is told how to save some.
    const wanted = materials[Number(picker.value)];
    if (!wanted) return say(NOTHING_SAVED);
    const hadFocus = document.activeElement === picker;
    stepper.stopAdvance();
    picker.disabled = true;
    // Nobody can answer between the save and the swap of `state`, or that answer would be lost.
    content.inert = true;
    try {
      // The old test is saved and the new material fully loaded before `shown`, `open` and `state`
      // change. An error at any of these steps leaves the old ones whole, and the picker is set
      // back to them.
      await save();
      const { data, savedAt } = wanted;
      const next = data.test ? await openTest(data as AcademyTestRead) : undefined;
      if (data.lesson) await loadCopyStore(data.lesson);
      if (!isCurrent()) return;
      globalThis.TarkelAcademyMediaOffline?.revoke();
      shown = wanted;
      open = next;
      // A lesson, or a test without a draft, gets empty answers and step 0, so nothing of the
      // former test carries over.
      Object.assign(state, {
        test: next?.read,
        testAnswers: next?.draft?.answers ?? {},
        testStep: next?.draft?.step ?? 0,
      });
      const time = new Date(savedAt).toLocaleString("ru-RU", { dateStyle: "short", timeStyle: "short" });
      say(`Сохранено ${time}. Это сохранённый материал; оценок и XP здесь нет.`);
      paint();
    } catch (error) {
      if (isCurrent()) say(errorMessage(error, "Ошибка"));
      if (shown) picker.value = String(materials.indexOf(shown));
    } finally {
      // The picker is enabled before it gets its focus back, because a disabled one cannot take
      // it.
      picker.disabled = false;
      content.inert = false;
      if (hadFocus && isCurrent()) picker.focus();
    }
  }

  /** One at a time. What it says belongs to the test that it was asked for. */
  async function work(task: (test: OpenTest) => Promise<string | undefined>): Promise<void> {
    // Captured before the wait, since the picker stays usable during a task and `open` may be
    // another test by its end.
    const test = open;
    if (!test || isBusy) return;
    stepper.stopAdvance();
    isBusy = true;
    paint();
    try {
      const said = await task(test);
      if (said) tell(test, said);
    } catch (error) {
      tell(test, errorMessage(error, "Ошибка"));
    } finally {
      isBusy = false;
      paint();
    }
  }

  async function keep(test: OpenTest): Promise<string> {
    // Marks even an unchanged test, as `save` would otherwise skip it and the words below would be
    // untrue.
    test.isTouched = true;
    await save();
    return "Ответы сохранены на устройстве. Проверка и XP доступны только после сдачи с интернетом.";
  }

  /** However the submission ends, the test can be sent again. */
  function hear(test: OpenTest, write: FollowedWrite): void {
    // Only the submission that the test waits for counts. Once its end has been heard, `waiting`
    // is empty, so a second report of the same key changes nothing.
    if (write.state === "waiting" || test.waiting !== write.key) return;
    test.waiting = undefined;
    if (write.state === "confirmed") {
      const score = asNumber(write.reply.scorePercent);
      tell(
        test,
        `Сервер принял тест: ${score}%. Для новой попытки откройте тест с интернетом. XP показывается по данным сервера.`,
      );
    } else if (write.state === "refused") tell(test, `${write.message} · Ответы остались в тесте.`);
    else tell(test, "Отправка удалена. Ответы остались в тесте.");
  }

  async function send(test: OpenTest): Promise<string | undefined> {
    // Taken before the first wait: if another material is picked while the question about gaps is
    // open, `select` puts new answers into `state`, but this test is still sent with its own.
    const answers = state.testAnswers ?? {};
    await save();
    if (!(await acceptsGaps(host, test.read, answers, "later"))) return undefined;
    const key = await queueTest(test.read, answers, scope);
    // Set before following begins, because `hear` drops a report whose key is not the one in
    // `waiting`.
    test.waiting = key;
    followWrite(host, key, (write) => hear(test, write), signal);
    return WAITING_TEXT;
  }

  async function reopenOnline(): Promise<void> {
    // The reload comes only after the save has succeeded, so a failed one leaves the page and its
    // answers in place.
    await save();
    if (isCurrent()) location.reload();
  }

  // Looks up `shown` at the moment of the click, so one binding serves whichever lesson is on
  // screen.
  const control = (action: CopyAction) => (key: string, button: HTMLElement) =>
    academyMediaControl(shown?.data.lesson, key, action, button);

  // Messages of the actions go beside the open test, or to the status line without one. The
  // workspace's signal stands in for the host's, so the binding ends with the workspace.
  bindActions({ ...host, toast: (text) => tell(open, text), signal }, workspace.element, {
    click: {
      ...stepper.click,
      "study-keep": () => work(keep),
      "study-send": () => work(send),
      "study-online": reopenOnline,
      "acad-media-save": control("save"),
      "acad-media-open": control("open"),
      "acad-media-remove": control("remove"),
    },
    change: { "study-pick": select },
  });
  return { select, save };
}

async function openAcademyOffline(host: Host): Promise<boolean> {
  const pwa = globalThis.TarkelPWA;
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const scope = draftScope();
  if (!pwa || !scope || globals.state.portalAs) return false;
  const already = document.getElementById(ID);
  // A second call only moves the focus to the open workspace, whose answers a new one would put
  // aside.
  if (already) {
    already.querySelector<HTMLElement>("h1")?.focus();
    return true;
  }
  const [materials, identity] = await Promise.all([
    savedMaterials(scope.city),
    pwa.snapshotRow<OfflineIdentity>("identity"),
  ]);
  const confirmedAt = identity?.savedAt ?? 0;
  // The newest of the times counts: materials from 100 and 300 with an identity from 200 give 300.
  // Without any of them it is the present moment.
  const savedAt = Math.max(confirmedAt, ...materials.map((material) => material.savedAt)) || Date.now();
  // Where the app has not started, only the saved identity says who is here.
  const leases = globals.state.profile?.role ? [savedAt] : [savedAt, confirmedAt];
  // The workspace needs `leave` before `study` can exist, and `study` needs the workspace. Until
  // `save` takes this place there is nothing to settle.
  let settle = async () => {};
  const workspace = openColdWorkspace({
    id: ID,
    title: "Обучение без связи",
    savedAt,
    isAccessOn,
    isValid: () => scope.isCurrent() && !globals.state.portalAs && leases.every(pwa.isWithinLease),
    // A full phone keeps no answers, and nobody here.
    leave: () =>
      settle().catch(async (error) => {
        // Agreeing lets the workspace close without the answers; declining passes the save's error
        // on to whoever called `leave`.
        if (!(await host.confirm(DISCARD_QUESTION))) throw error;
      }),
  });
  if (!workspace) return false;
  const { select, save } = study(host, workspace, materials, scope);
  settle = save;
  await select();
  // False if the workspace was closed while the first material was loading.
  return workspace.isCurrent();
}

export default defineEntry({
  offersQuietly: ["openAcademyOffline"],
  mount: (host) => ({ openAcademyOffline: () => openAcademyOffline(host) }),
});
