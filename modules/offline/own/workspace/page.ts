// What the two workspaces of a photographer's own data share: the copy they stand on, the draft, one save at a time,
// and the cards of what waits.
import type { Host } from "../../../../contracts/host";
import type { OutboxEntry } from "../../../../contracts/outbox";
import type { OwnRows, OwnSection, UsableSnapshot } from "../../../../contracts/own-offline";
import { html } from "../../../../lib/dom/html";
import { asRecord, errorMessage } from "../../../../lib/parse";
import { bindActions } from "../../../../lib/screen/actions";
import { type ColdWorkspace, openColdWorkspace } from "../../../../lib/screen/cold/workspace";
import { saveFile } from "../../../../lib/screen/files/download";
import { buttonHtml } from "../../../../lib/screen/look/controls";
import { DISCARD_QUESTION } from "../../../../lib/screen/modal";
import { createPanel } from "../../queue/panel";
import { acting, outbox, sectionOf } from "../acting";
import { recoverProfile } from "../enqueue";
import { rows, saved } from "../snapshots";

type Fields = Record<string, unknown>;

const BUSY = "Дождитесь сохранения. Файлы и текст остаются в форме";
/**
 * Either event can change what the cards show or whether the form is locked, so both lead to a
 * full paint.
 */
const CHANGES = ["tarkel:offline-actions-outbox-changed", "tarkel:own-offline-snapshot-changed"] as const;

interface OwnPageOptions<Section extends OwnSection> {
  section: Section;
  title: string;
  draftTrouble: string;
  /** After every look at what waits. */
  painted?(rows: OwnRows): unknown;
  /** Before the person leaves. What it throws is said, and the page stays. */
  leave?(): unknown;
  /** While true, the form stays locked. */
  isHeld?(rows: OwnRows): boolean;
  /** A contact edit has come back from the queue, into the draft. */
  recovered?(fields: Fields): void;
}

interface OwnPage<Section extends OwnSection> {
  workspace: ColdWorkspace;
  /** For the section's forms; disabled while it saves. */
  fields: HTMLFieldSetElement;
  saved: UsableSnapshot<Section>;
  /** As it was typed before, by this very person. */
  draft: Fields | undefined;
  /** In turn, so that the last input wins. A failure is said, and holds up nothing. */
  keepDraft(fields: Fields | null): Promise<void>;
  /** One at a time; what it throws is said, and the form keeps everything. */
  run(work: () => Promise<void>): Promise<void>;
  /**
   * For work outside run that must not touch the form during a save, such as a refresh in the
   * background.
   */
  isBusy(): boolean;
  paint(): Promise<void>;
}

/**
 * A row of another schema or another person counts as no draft; it is left where it is.
 */
async function readDraft(id: string, personalScope: string): Promise<Fields | undefined> {
  const row = await outbox().snapshotRow(id);
  return row?.schema === 1 && row.personalScope === personalScope ? asRecord(row.fields) : undefined;
}

/**
 * Builds the page around the saved copy and gives the section its tools. Undefined means that
 * nothing was opened: access is off, no copy is kept, or the workspace itself was refused. The
 * first paint is left to the caller, whose form does not exist yet.
 */
export async function openOwnPage<Section extends OwnSection>(
  host: Host,
  options: OwnPageOptions<Section>,
): Promise<OwnPage<Section> | undefined> {
  const { section, title } = options;
  // The check is taken once, at the start, and handed on to the workspace. Without an access layer
  // it answers yes.
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  if (!isAccessOn()) return undefined;
  // Scope and holds are fixed here for the page's whole life, so each draft is written for the
  // person who opened it.
  const { personalScope, holds } = acting();
  const draftId = `own-draft|${personalScope}|${section}`;
  const copy = await saved(section);
  const draft = copy && (await readDraft(draftId, personalScope));
  const workspace =
    copy &&
    openColdWorkspace({
      id: "ownOfflineWorkspace",
      title,
      savedAt: copy.savedAt,
      isAccessOn,
      isValid: copy.valid,
      // Runs when the person wants to leave; a throw at any step keeps the page open. The order
      // matters: the pending draft writes are awaited first, because only then does isDraftLost
      // tell how the last one ended.
      async leave() {
        if (isBusy) throw new Error(BUSY);
        await writes;
        // A full phone keeps no draft, and nobody here.
        if (isDraftLost && !(await host.confirm(DISCARD_QUESTION)))
          throw new Error("Черновик не сохранён. Форма остаётся открытой");
        await options.leave?.();
      },
    });
  // The state below is declared after the workspace has been opened. The leave callback above uses
  // it, which works because it runs later, at a person's request.
  if (!copy || !workspace) return undefined;
  const { signal, waiting, say, isCurrent } = workspace;
  const fields = Object.assign(document.createElement("fieldset"), { className: "stack" });
  workspace.body.append(fields);
  // Two separate reasons for a locked form: isHeld comes from the section's view of the queue,
  // isBusy from a running save. The fields open when neither is true.
  let isHeld = false;
  let isBusy = false;
  let isDraftLost = false;
  let writes: Promise<void> = Promise.resolve();
  let paints = 0;

  // Adds one write to the chain; null in place of fields removes the draft. Typing "a", then "ab"
  // gives two writes in that order, so the stored draft ends as "ab" even if the first was slow.
  function keepDraft(fields: Fields | null): Promise<void> {
    const row = fields && { schema: 1, personalScope, fields, savedAt: Date.now() };
    writes = writes
      .then(() => outbox().snapshotRow(draftId, row, holds))
      .then(
        () => {
          isDraftLost = false;
        },
        () => {
          // The rejection is handled here, so the chain goes on and callers that await the draft
          // are not stopped. The flag is lowered again by the next write that succeeds, and until
          // then leaving asks a question.
          isDraftLost = true;
          if (isCurrent()) say(options.draftTrouble);
        },
      );
    return writes;
  }

  // The queue is shared by sections; what belongs to the other one is filtered out, so that it
  // neither shows here nor locks this form.
  async function ownRows(): Promise<OwnRows> {
    const { pending, confirmed } = await rows();
    return {
      pending: pending.filter(({ meta }) => sectionOf(meta.kind) === section),
      confirmed: confirmed.filter(({ kind }) => sectionOf(kind) === section),
    };
  }

  const panel = createPanel({ ...host, signal }, waiting, {
    async rows() {
      const { pending, confirmed } = await ownRows();
      return [...pending, ...confirmed];
    },
    // The recover button is offered for a profile conflict alone, the file button for entries
    // whose body holds a file. The marks match the action names bound further down.
    actions: ({ id, body, conflict }) =>
      html`${conflict?.code === "PROFILE_CONFLICT" && buttonHtml({ label: "Вернуть правку в черновик", marks: { "data-own-recover": id } })}
        ${body.file instanceof Blob && buttonHtml({ label: "Сохранить файл на устройство", marks: { "data-own-file": id } })}`,
  });

  async function paint(): Promise<void> {
    const turn = ++paints;
    if (!isCurrent()) return;
    const [found] = await Promise.all([ownRows(), panel.draw()]);
    // Events can start several paints at once. If paint 2 begins while paint 1 still reads, paint
    // 1 finds turn 1 against paints 2 and stops, so older rows cannot overwrite the lock.
    if (turn !== paints || !isCurrent()) return;
    isHeld = options.isHeld?.(found) ?? false;
    fields.disabled = isBusy || isHeld;
    // Called after the lock is set, so the section sees the fields in their new state.
    options.painted?.(found);
  }

  async function run(work: () => Promise<void>): Promise<void> {
    // A second call during a save is dropped, not queued: a double press does the work once.
    if (isBusy || !isCurrent()) return;
    isBusy = true;
    fields.disabled = true;
    try {
      await work();
    } catch (error) {
      if (isCurrent()) say(errorMessage(error, "Ошибка"));
    } finally {
      // The busy mark has to fall before the paint, which would otherwise lock the fields again
      // and find the section's own refresh refused.
      isBusy = false;
      // Set from the last known state already here, as the paint below may fail or give way to a
      // newer one, and the finished save must not leave the form locked.
      fields.disabled = isHeld;
      await paint().catch((error) => say(errorMessage(error, "Ошибка")));
    }
  }

  // Read anew at each click: the card on the screen may be older than the queue.
  const entryOf = async (id: string): Promise<OutboxEntry | undefined> =>
    (await ownRows()).pending.find((entry) => entry.id === id);

  // Takes an edit out of a conflict and back into the form. recoverProfile has the queue's part;
  // the fields are then read from the stored draft, so the form shows what was really kept. If the
  // entry has gone or could not be recovered, nothing changes.
  const recover = (id: string) =>
    run(async () => {
      const entry = await entryOf(id);
      if (!entry || !(await recoverProfile(entry))) return;
      const recovered = await readDraft(draftId, personalScope);
      if (!recovered || !isCurrent()) return;
      options.recovered?.(recovered);
      say("Ваш вариант возвращён в черновик. Сверьте его с сервером перед повторной отправкой");
    });

  // Stays outside run, so a queued file can be saved to the device even while the form is busy. An
  // entry that has left the queue gives an empty body, and nothing happens.
  async function saveQueuedFile(id: string): Promise<void> {
    const { file, filename } = (await entryOf(id))?.body ?? {};
    if (file instanceof Blob) saveFile(file, String(filename));
  }

  bindActions({ ...host, signal }, waiting, { click: { "own-recover": recover, "own-file": saveQueuedFile } });
  // The workspace's signal takes these listeners away with the page; otherwise each opening would
  // leave another pair painting.
  for (const type of CHANGES) addEventListener(type, () => void paint(), { signal });

  return { workspace, fields, saved: copy, draft: draft ?? undefined, keepDraft, run, isBusy: () => isBusy, paint };
}
